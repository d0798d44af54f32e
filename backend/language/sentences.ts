import { readText, type Reading } from './read-text.ts'

/** Something that somebody said. */
export interface Said {
  /** It stays the same when an earlier sentence is saved late. */
  id: string
  speaker: string | null
  text: string
  /** From the beginning of the meeting. */
  startMs: number
  /** Not said by one of the team. */
  isBuyer: boolean
}

export interface Sentence extends Said, Reading {
  /** The question of somebody else that was open when it was said. */
  asked: Sentence | undefined
  /** What somebody else said to this question, in full. */
  reply: Said | undefined
}

const MAX_UNCLEAR_WORDS = 3

export function sentencesIn(transcript: Said[]): Sentence[] {
  const sentences: Sentence[] = []
  let question: Sentence | undefined
  for (const said of transcript) {
    const isAsker = question?.speaker === said.speaker && question.isBuyer === said.isBuyer
    const asked = isAsker ? undefined : question
    if (asked) asked.reply = said
    const ownSentences = readText(said.text).map((reading, index) => ({
      ...said,
      ...reading,
      id: `${said.id}/${index}`,
      asked,
      reply: undefined
    }))
    // After a mere "yes" or "I see", the answer may still come.
    if (asked && ownSentences.some(({ words }) => words.length > 0)) question = undefined
    question = ownSentences.findLast(({ isQuestion }) => isQuestion) ?? question
    sentences.push(...ownSentences)
  }
  return sentences
}

/** The question without which a reply says little: before its first telling sentence, if that is short or speaks of "it". */
export function contextOf({ asked, text, words }: Sentence): Sentence | undefined {
  const isFirst = words.length === 0 || readText(asked?.reply?.text ?? '').find((reading) => reading.words.length > 0)?.text === text
  const isUnclear = words.length <= MAX_UNCLEAR_WORDS || /\b(he|she|it|that|they|them)\b/i.test(text)
  return isFirst && isUnclear ? asked : undefined
}

export function joinNames(names: string[]): string {
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} and ${names.at(-1)}` : (names[0] ?? '')
}

export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
