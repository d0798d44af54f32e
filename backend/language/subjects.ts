import type { Reading } from './read-text.ts'

type Heard = Reading & { asked?: Reading }

/** What somebody can spend. */
export const SPENDING = /\b(budgets?|approved|afford|set aside|limit|ceiling|maximum|at most|pay|spend|worth|expect)\b/i
/** Who has to say yes. */
export const DECIDING =
  /\b(decid\w+|decisions?|signs?(?!-)|signature|approves?|approval|(?<!\b(i|we) )agrees?|(a|final|last) (say|word)|goes to|procurement|council|board|ask (my|our)|(run|check|discuss) (it|this|that)? ?(by|past|with))\b/i
/** What has its day. */
export const STARTING = /\b(start|begin|live|launch|roll|ready|running|in place|need (it|this)|deadline|timeline|timing|date|time|soon)\b/i

/** What people ask about: the words that stand near one another, and how a sentence can speak of it without any of them. */
const SUBJECTS: { words: RegExp; isMeant?: (heard: Reading) => boolean }[] = [
  {
    words: new RegExp(`${SPENDING.source}|\\b(pric\\w+|costs?|offer|quote|discount|fee|expensive|cheap\\w*|money|refund|much)\\b`, 'i'),
    isMeant: ({ amount }) => amount !== undefined
  },
  { words: DECIDING },
  { words: STARTING, isMeant: ({ date }) => date !== undefined },
  { words: /\b(promise|task|step|action|item|todo)\b/i, isMeant: ({ isPromise }) => isPromise },
  { words: /\b(questions?|ask)\b/i, isMeant: ({ isQuestion, isSmallTalk }) => isQuestion && !isSmallTalk },
  { words: /\b(need|want|wish|care|matter|important)\b/i, isMeant: ({ isWish }) => isWish },
  {
    words: /\b(concern|worry|care|problem|risk|trouble|objection|doubt|complain|complaint|unhappy)\b/i,
    isMeant: ({ isRefusal }) => isRefusal
  },
  { words: /\b(competitor|competition|alternative|vendor|provider|cheap(er)?)\b/i }
]

/** How well something that was said fits the words of a question: by the word itself, by what is near to it, or as the answer to it. */
export function fitOf(heard: Heard, words: string[]): number {
  const told = [heard, heard.asked].flatMap((one) => (one ? [one.text, ...one.words] : [])).join(' ')
  const fits = words.map((word) => {
    if (heard.words.includes(word)) return 5
    const near = SUBJECTS.filter((subject) => subject.words.test(word))
    const isMeant = near.some((subject) => subject.isMeant?.(heard))
    const isNear = near.some((subject) => subject.words.test(told))
    return isMeant || isNear || heard.asked?.words.includes(word) ? 3 + Number(isMeant) + Number(isNear) / 2 : 0
  })
  return fits.reduce((sum, fit) => sum + fit, 0)
}
