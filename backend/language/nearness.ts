import type { Reading } from './read-text.ts'

type Heard = Reading & { asked?: Reading }

/** What people ask about: the words that stand near one another, and how a sentence can speak of it without any of them. */
const SUBJECTS: { words: RegExp; isMeant?: (heard: Reading) => boolean }[] = [
  {
    words: /^(price|cost|budget|offer|quote|limit|ceiling|discount|fee|pay|spend|afford|worth|expensive|cheap|money|refund)$/,
    isMeant: ({ amount }) => amount !== undefined
  },
  { words: /^(decide|decision|sign|signature|approve|approval|agree|agreement|council|board|procurement)$/ },
  { words: /^(start|begin|launch|deadline|timeline|timing|date|time|soon)$/, isMeant: ({ date }) => date !== undefined },
  { words: /^(promise|task|step|action|item|todo)$/, isMeant: ({ isPromise }) => isPromise },
  { words: /^(question|ask)$/, isMeant: ({ isQuestion }) => isQuestion },
  { words: /^(need|want|wish|care|matter|important)$/, isMeant: ({ isWish }) => isWish },
  {
    words: /^(concern|worry|care|problem|risk|trouble|objection|doubt|complain|complaint|unhappy)$/,
    isMeant: ({ isRefusal }) => isRefusal
  },
  { words: /^(competitor|competition|alternative|vendor|provider|cheap)$/ }
]

/** How well something that was said fits the words of a question: by the word itself, by what is near to it, or as the answer to it. */
export function fitOf(heard: Heard, words: string[]): number {
  const fits = words.map((word) => {
    if (heard.words.includes(word)) return 5
    const near = SUBJECTS.filter((subject) => subject.words.test(word))
    const isMeant = near.some((subject) => subject.isMeant?.(heard))
    const isNear = near.some((subject) => heard.words.some((other) => subject.words.test(other)))
    return isMeant || isNear || heard.asked?.words.includes(word) ? 3 + Number(isMeant) + Number(isNear) / 2 : 0
  })
  return fits.reduce((sum, fit) => sum + fit, 0)
}
