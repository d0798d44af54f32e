import { contextOf, sentencesIn, type Said, type Sentence } from '../language/sentences.ts'

/** What was said in a meeting, in its own words and in the order of the call. Each sentence stands in one place at most. */
export interface Summary {
  /** What the other side named in figures, wished or refused. */
  keyPoints: Sentence[]
  /** What the other side asked, or asked for. */
  questions: Sentence[]
  /** What either side promised. */
  nextSteps: Sentence[]
  /** Whatever else has something in it. */
  others: Sentence[]
}

/** Of a long call, those that tell most. A promise is never left out. */
const MAX_QUOTES = 10
/** So many telling words have something in them without a figure, a wish or a refusal. */
const MIN_WORDS = 3
const SMALL_TALK = /\b(how are you|how (was|were) your|(hear|see) (me|it)|(my|your) screen|only \w+ minutes|no problem)\b/i
const MAX_SMALL_TALK_WORDS = 4

/** In a meeting of the team alone, everybody's words count like those of the other side. */
export function summarise(transcript: Said[]): Summary {
  const isInternal = !transcript.some(({ isBuyer }) => isBuyer)
  const placeOf = (sentence: Sentence): keyof Summary | undefined => {
    const { words, people, asked, isBuyer, isPromise, isQuestion, hasFigure, amount, isWish, isRefusal } = sentence
    const isTheirs = isBuyer || isInternal
    if (isSmallTalk(sentence)) return undefined
    if (isPromise || isGranted(sentence)) return 'nextSteps'
    if (words.length === 0) return undefined
    if (isQuestion) return isTheirs ? 'questions' : undefined
    // A question is quoted with its reply.
    if (asked && (asked.isBuyer || isInternal)) return undefined
    if (isTheirs && (hasFigure || amount || isWish || isRefusal)) return 'keyPoints'
    if (asked && isSmallTalk(asked)) return undefined
    if (isTheirs && asked && people.length > 0) return 'keyPoints'
    return words.length + (asked?.words.length ?? 0) >= MIN_WORDS ? 'others' : undefined
  }
  const placed = sentencesIn(transcript).map((sentence) => ({ sentence, place: placeOf(sentence) }))
  const within = (wanted: keyof Summary) => placed.flatMap(({ sentence, place }) => (place === wanted ? sentence : []))
  const nextSteps = within('nextSteps')
  const quotedThere = nextSteps.map(contextOf)
  return {
    keyPoints: fullest(within('keyPoints')),
    questions: fullest(within('questions').filter((question) => !quotedThere.includes(question))),
    nextSteps,
    others: fullest(within('others'))
  }
}

/** "Will do" promises what was asked for. */
function isGranted({ text, words, asked }: Sentence): boolean {
  const isRequest = asked !== undefined && /\b(can|could|would|will) you\b|\bplease\b/i.test(asked.text)
  return isRequest && words.length === 0 && /^(yes|yeah|sure|of course|okay|will do|gladly|absolutely|i will)\b/i.test(text)
}

function isSmallTalk({ text, words }: Sentence): boolean {
  return SMALL_TALK.test(text) && words.length <= MAX_SMALL_TALK_WORDS
}

function fullest(sentences: Sentence[]): Sentence[] {
  const weightOf = ({ words, hasFigure }: Sentence) => words.length + (hasFigure ? MIN_WORDS : 0)
  const best = sentences.toSorted((one, other) => weightOf(other) - weightOf(one)).slice(0, MAX_QUOTES)
  return sentences.filter((one) => best.includes(one))
}
