import { contextOf, type Sentence } from '../language/sentences.ts'
import { BUDGET, DECISION, isConcern, tellOf, TIMING } from '../language/subjects.ts'

/** What was said in a meeting, in its own words and in the order of the call. Each sentence stands in one place at most. */
export interface Summary {
  /** What the other side refused or complained of, then what it wished or named in figures, and who decides there, and when. */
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
/** So many telling words have something in them, those of the question included. */
const MIN_WORDS = 3

/** In a meeting of the team alone, everybody's words count like those of the other side. */
export function summarise(sentences: Sentence[]): Summary {
  const isInternal = !sentences.some(({ isBuyer }) => isBuyer)
  const isTheirs = ({ isBuyer }: Sentence) => isBuyer || isInternal
  const placeOf = (said: Sentence): keyof Summary | undefined => {
    const { words, asked, isPromise, isQuestion, isSmallTalk } = said
    if (isSmallTalk) return undefined
    if (isPromise) return 'nextSteps'
    if (isQuestion) return isTheirs(said) ? 'questions' : undefined
    // A question is quoted with its reply.
    if (asked && (isTheirs(asked) || asked.isPromise)) return undefined
    if (isTheirs(said) && weightOf(said) > 0) return 'keyPoints'
    if (asked?.isSmallTalk || words.length === 0) return undefined
    return words.length + Math.max(asked?.words.length ?? 0, Number(isTheirs(said))) >= MIN_WORDS ? 'others' : undefined
  }
  const placed = sentences.map((said) => ({ said, place: placeOf(said) }))
  const within = (wanted: keyof Summary) => placed.flatMap(({ said, place }) => (place === wanted ? said : []))
  const nextSteps = within('nextSteps')
  const quotedThere = nextSteps.map(contextOf)
  const keyPoints = weightiest(within('keyPoints'))
  return {
    keyPoints: [...keyPoints.filter(isConcern), ...keyPoints.filter((said) => !isConcern(said))],
    questions: weightiest(within('questions').filter((question) => !quotedThere.includes(question))),
    nextSteps,
    others: weightiest(within('others'))
  }
}

function weightOf(said: Sentence): number {
  const { isRefusal, isWish, amount, figure, date, people, words, asked } = said
  const told = [BUDGET, DECISION, TIMING].filter((matter) => tellOf(matter, { ...said, isBuyer: true }))
  // "Two things" are nothing yet.
  const isCounted = figure !== undefined && words.length + (asked?.words.length ?? 0) > 1
  const isNamed = /\b(when|who)\b/i.test(asked?.text ?? '') && (date !== undefined || people.length > 0)
  return Number(isConcern(said)) * 2 + [isRefusal, isWish, amount, isCounted, isNamed].filter(Boolean).length + told.length
}

/** Of equals, those with the most words. */
function weightiest(sentences: Sentence[]): Sentence[] {
  const best = sentences
    .toSorted((one, other) => weightOf(other) - weightOf(one) || other.words.length - one.words.length)
    .slice(0, MAX_QUOTES)
  return sentences.filter((one) => best.includes(one))
}
