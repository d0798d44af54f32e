import { contextOf, sentencesIn, type Said, type Sentence } from '../language/sentences.ts'
import { DECIDING } from '../language/subjects.ts'

/** What was said in a meeting, in its own words and in the order of the call. Each sentence stands in one place at most. */
export interface Summary {
  /** What the other side named in figures, wished or refused, and who decides there. */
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

/** In a meeting of the team alone, everybody's words count like those of the other side. */
export function summarise(transcript: Said[]): Summary {
  const isInternal = !transcript.some(({ isBuyer }) => isBuyer)
  const placeOf = (sentence: Sentence): keyof Summary | undefined => {
    const { text, words, people, asked, isBuyer, isPromise, isQuestion, hasFigure, amount, isWish, isRefusal, isSmallTalk } = sentence
    const isTheirs = isBuyer || isInternal
    const isAboutDeciding = [asked?.text ?? '', text].some((one) => DECIDING.test(one))
    if (isSmallTalk) return undefined
    if (isPromise) return 'nextSteps'
    if (isQuestion) return isTheirs ? 'questions' : undefined
    // A question is quoted with its reply.
    if (asked && (asked.isBuyer || isInternal)) return undefined
    if (isTheirs && (hasFigure || amount || isWish || isRefusal || isAboutDeciding)) return 'keyPoints'
    if (asked?.isSmallTalk) return undefined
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

/** Those with a sum of money, then those with the most words. */
function fullest(sentences: Sentence[]): Sentence[] {
  const best = sentences
    .toSorted((one, other) => Number(!!other.amount) - Number(!!one.amount) || other.words.length - one.words.length)
    .slice(0, MAX_QUOTES)
  return sentences.filter((one) => best.includes(one))
}
