import { readText, type Reading } from './read-text.ts'

/** Something that somebody said. */
export interface Said {
  /** It stays the same when an earlier sentence is saved late. */
  id: string
  speaker: string | null
  text: string
  /** From the beginning of the meeting. */
  startMs: number
  /** Unknown for some; then whoever speaks next may have answered. */
  endMs: number | undefined
  /** Two people can record one meeting, and one of them several times. */
  recordingId: string
  /** Not said by one of the team. */
  isBuyer: boolean
}

export interface Sentence extends Said, Reading {
  /** The question of somebody else that it answers. */
  asked: Sentence | undefined
  /** What somebody else said to this question, in full. */
  reply: Said | undefined
}

/** Whoever says only this has not answered yet. */
const THINKING = /^\W*(u[hm]+|hm+|well|so)\W*$/i
/** Agrees to what was asked for or offered. */
export const ASSENT =
  /^(yes|yeah|sure|of course|gladly|absolutely|good|great|perfect|okay|agreed|sounds good|((that|it|\w+day) )?works|thank you)\b/i
/** Asks for something. */
export const REQUEST = /\b(could you|please|(send|give|call|show|email) (me|us))\b/i
const REPLY_WITHIN_MS = 30_000

export function sentencesIn(transcript: Said[]): Sentence[] {
  const sentences: Sentence[] = []
  let question: Sentence | undefined
  for (const said of transcript.filter(({ text }) => !THINKING.test(text))) {
    const isAsker = question?.speaker === said.speaker && question.isBuyer === said.isBuyer
    // An asker who speaks on after a reply has the answer.
    if (isAsker && question?.reply) question = undefined
    const asked = !isAsker && question && canReply(question, said) ? question : undefined
    const readings = readText(said.text)
    const hasPromise = readings.some(({ isPromise }) => isPromise)
    const ownSentences = readings.map((reading, index) => ({
      ...said,
      ...reading,
      id: `${said.id}/${index}`,
      isPromise: hasPromise ? reading.isPromise : isGranted(reading, asked),
      isRefusal: reading.isRefusal || isDenied(reading, asked),
      // "What is important to you?"
      isWish: reading.isWish || (!!asked?.isWish && /\bwhat\b/i.test(asked.text) && reading.words.length > 0),
      asked,
      reply: undefined
    }))
    if (asked) {
      asked.reply = said
      if (ownSentences.some(({ words }) => words.length > 0)) question = undefined
    }
    question = ownSentences.findLast(({ isQuestion }) => isQuestion) ?? question
    sentences.push(...ownSentences)
  }
  return sentences
}

/** Whether somebody who says this then can still mean what was said there. */
export function canReply(to: Said, { recordingId, startMs }: Said): boolean {
  return recordingId === to.recordingId && startMs - (to.endMs ?? startMs) <= REPLY_WITHIN_MS
}

/** "No" to what somebody offered or asked for. */
function isDenied({ text, words }: Reading, asked: Reading | undefined): boolean {
  if (!asked || asked.isSmallTalk || words.length > 0 || !/^(no|never)\b/i.test(text)) return false
  return /\b((can|may|could|shall|should) (i|we)|(can|could|will|would) you)\b(?!.*\b(else|any\w*|questions?)\b)/i.test(asked.text)
}

/** "Will do" promises what was asked for, and so does "yes" to a plain request or to "How about Thursday?". */
function isGranted({ text, words }: Reading, asked: Reading | undefined): boolean {
  if (!asked || words.some((word) => word !== 'work')) return false
  const isProposal = asked.date !== undefined && /\b((how|what) about|(can|could|shall|should) we(?! (start|begin)))\b/i.test(asked.text)
  return /^(will do|i will)\b/i.test(text) || ((REQUEST.test(asked.text) || isProposal) && ASSENT.test(text))
}

/** The question without which an answer says little: before its first sentence, and before the first that tells something. */
export function contextOf({ asked, text, isQuestion }: Sentence): Sentence | undefined {
  const answer = readText(asked?.reply?.text ?? '')
  const isFirst = [answer[0], answer.find(({ words }) => words.length > 0)].some((one) => one?.text === text)
  return isFirst && !isQuestion ? asked : undefined
}

/** A sentence to be quoted without what it answers and what answered it. */
export function alone(said: Sentence): Sentence {
  return { ...said, asked: undefined, reply: undefined }
}

export function joinNames(names: string[]): string {
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} and ${names.at(-1)}` : (names[0] ?? '')
}

export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
