import { capitalised, type Sentence } from './sentences.ts'

/** Something of which the other side can tell a value: how much, who, when. */
export interface Matter {
  /** Tell by themselves, in a sentence or in the question that it answers. */
  words: RegExp
  /** Tell only beside a value. */
  valuedWords: RegExp
  valueOf: (said: Sentence) => string | string[] | undefined
}

const AUTHORITY =
  '(boss|manager|director|chief|c ?[eft] ?o|v ?p|president|board|council|finance|legal|lawyer|procurement|management|partner|officer|committee)'
const DECIDING = new RegExp(
  String.raw`\b(decid(e|es|ing)|decisions?|signs?(?!-)|signature|approves?|approval|(?<!\b(i|we) )agrees?|(a|final|last) (say|word)|goes to|procurement|(the|our|works) (board|council|committee)|up to (my|our|the)|(who (is|are)|ask|talk to|speak (to|with)|check (it |this |that )?with|discuss (it |this |that )?with|(run|get) (it|this|that) (by|past)) (\w+ ){0,2}${AUTHORITY})\b`,
  'i'
)
const OFFICE = new RegExp(String.raw`\b(my|our|the|works|\w+'s) (\w+ )?${AUTHORITY}\b`, 'i')
const SPENDING = /\b(budgets?|approved|afford|set aside|limit|ceiling|maximum|at most|pay|spend|worth|expect)\b/i
const STARTING = /\b(start|begin|live|launch|roll|ready|running|in place|need (it|this)|deadline|timeline|timing|soon)\b/i
const OWN_DECISION = /(?<!\bnot )\b(i|me and|and i) (can |will |have to )?(decide|sign|approve|do)\b|^me\b/i

export const BUDGET: Matter = {
  words: /\bbudget\b|\bwhat .*\b(worth|expect|pay|spend)\b/i,
  valuedWords: new RegExp(`${SPENDING.source}|\\bhave (about |around |only )?[\\d€$£]|\\bfor (this|it)\\b`, 'i'),
  valueOf: ({ amount, figure, asked, text }) => {
    if (/\b(can't|cannot|don't have|costs? (me|us))\b/i.test(text)) return undefined
    return amount ?? (asked && /\bbudget\b/i.test(asked.text) ? figure : undefined)
  }
}
export const DECISION: Matter = {
  // "When do you decide?" asks for a time.
  words: new RegExp(`^(?!.*\\bwhen\\b).*${DECIDING.source}`, 'i'),
  valuedWords: DECIDING,
  valueOf: ({ people, speaker, text }) => {
    const deciders = [...(OWN_DECISION.test(text) ? [speaker ?? 'The buyer'] : []), ...people]
    const named = deciders.length > 0 ? deciders : OFFICE.exec(text)?.slice(0, 1)
    return named?.map(capitalised)
  }
}
export const TIMING: Matter = {
  words: new RegExp(`\\b(when|how soon)\\b.*(${STARTING.source}|${DECIDING.source}|\\bknow\\b)|\\b(deadline|timeline)\\b`, 'i'),
  valuedWords: new RegExp(`${STARTING.source}|${DECIDING.source}`, 'i'),
  // Neither "We don't want to start in May" nor "He is back in May" names a time for it.
  valueOf: ({ date, isPromise, isRefusal, text }) => (isPromise || isRefusal || /\bback (on|in|by)\b/i.test(text) ? undefined : date)
}

/** What a sentence tells of a matter. What the buyer says outweighs what we say of them, and a value outweighs none. */
export function tellOf(matter: Matter, said: Sentence) {
  const { text, words, asked, isBuyer, isQuestion, isRefusal } = said
  const value = matter.valueOf(said)
  const isMeant = matter.words.test(text) || matter.words.test(asked?.text ?? '') || (value !== undefined && matter.valuedWords.test(text))
  // What a seller tells of others is no news of this customer.
  const isTold = isBuyer
    ? value !== undefined || (words.length > 0 && !isQuestion && !isRefusal)
    : value !== undefined && !isQuestion && /\byour?\b/i.test(text)
  return isMeant && isTold ? { said, value, weight: Number(isBuyer) * 2 + Number(value !== undefined) } : undefined
}

export function isConcern({ isRefusal, isComplaint, isQuestion, isSmallTalk }: Sentence): boolean {
  return (isRefusal || isComplaint) && !isQuestion && !isSmallTalk
}

/** What people ask about, and how far a sentence tells of it. The first that a question names is meant. */
const SUBJECTS: [asked: RegExp, weightOf: (said: Sentence) => boolean | number][] = [
  [/\b(promis\w+|tasks?|to-?dos?)\b/i, ({ isPromise }) => isPromise],
  [/\b(ask(ed)?|questions?)\b/i, (said) => said.isQuestion && 1 + Number(said.isBuyer)],
  [/\b(cares?d?|matters?|important)\b/i, (said) => said.isWish || isConcern(said)],
  [
    /\b(concern|worr[yi]|problem|issue|risk|trouble|objection|doubt|complain|unhappy|angry|upset|wrong|stuck|against|refuse)/i,
    (said) => isConcern(said) && 1 + Number(said.isBuyer)
  ],
  [/\b(needs?|wants?|wish)\b/i, ({ isWish }) => isWish],
  [/\bwhen\b.*\b(meet|talk|speak|call|see)\b/i, ({ isPromise, date }) => isPromise && date !== undefined],
  [/\b(when|how soon|deadline|timeline|timing)\b/i, (said) => tellOf(TIMING, said)?.weight ?? 0],
  [DECISION.words, (said) => tellOf(DECISION, said)?.weight ?? 0],
  [/\b(budget|afford|spend|pay)\b/i, (said) => tellOf(BUDGET, said)?.weight ?? 0],
  [/\b(pric\w+|costs?|offer|quote|discount|fees?|much|money)\b/i, ({ amount }) => amount !== undefined],
  [/\b(competitors?|competition|alternatives?|vendors?|providers?)\b/i, ({ isRefusal }) => isRefusal]
]

/** How well sentences fit a question: by its subject, and by its other telling words in them or in what they answer. */
export function fitFor(question: string, words: string[]): (said: Sentence) => number {
  const [naming, weightOf] = SUBJECTS.find(([asked]) => asked.test(question)) ?? []
  const about = words.filter((word) => !naming?.test(word))
  return (said) => {
    const hits = about.map((word) => (said.words.includes(word) ? 2 : Number(said.asked?.words.includes(word) ?? false)))
    const weight = weightOf?.(said) ?? 0
    return hits.reduce((sum, hit) => sum + hit, weight === true ? 2 : Number(weight))
  }
}
