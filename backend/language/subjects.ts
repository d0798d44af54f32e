import { readText } from './read-text.ts'
import { capitalised, REQUEST, type Sentence } from './sentences.ts'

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
/** "It must not cost more than this." */
const CAPPING = /\b(must|should|has to|have to|needs? to|wants? to|like to)\b.{0,20}\b(less than|more than|under|below|above|over)\b/i
/** Who has done it once does it, but without a name that tells nothing of who decides. */
const DECIDED = /\b(decided|approved|agreed|signed(?! (in|up|on|out)\b))\b/i
const OWN_DECISION = /(?<!\bnot )\b(i|me and|and i) (can |will |have to )?(decide|sign|approve|do)\b|^me\b/i

export const BUDGET: Matter = {
  words: /\bbudget\b|\bwhat .*\b(worth|expect|pay|spend)\b/i,
  valuedWords: new RegExp(`${SPENDING.source}|${CAPPING.source}|\\bhave (about |around |only )?[\\d€$£]|\\bfor (this|it)\\b`, 'i'),
  valueOf: ({ amount, figure, asked, text }) => {
    if (/\b(can't|cannot|don't have|costs? (me|us))\b/i.test(text)) return undefined
    return amount ?? (asked && /\bbudget\b/i.test(asked.text) ? figure : undefined)
  }
}
export const DECISION: Matter = {
  // "When do you decide?" asks for a time.
  words: new RegExp(`^(?!.*\\bwhen\\b).*${DECIDING.source}`, 'i'),
  valuedWords: new RegExp(`${DECIDING.source}|${DECIDED.source}`, 'i'),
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

const MONEY_WORD = new RegExp(
  `^(budget|spend|pay|cost|price|money|afford|limit|maximum|sum|stay|keep|exceed|get|approve|less|under|first|most|to|want|like|need|matter|important|fix|next|whole|month\\w*|year\\w*|annual|${AUTHORITY})$`
)

/** It tells how much, and of nothing else: "It has to stay below eight hundred a month" names no need. */
export function isBudgetAlone(said: Sentence): boolean {
  const sum = readText(said.amount ?? '').flatMap(({ words }) => words)
  return tellOf(BUDGET, said) !== undefined && said.words.every((word) => MONEY_WORD.test(word) || sum.includes(word))
}

export function isConcern({ isRefusal, isComplaint, isQuestion, isSmallTalk }: Sentence): boolean {
  return (isRefusal || isComplaint) && !isQuestion && !isSmallTalk
}

const PRAISE = /\b(happy|glad|love|great|excellent|better|works? (well|fine)|(i|we|they) (really )?like)\b/i

/** "Great" alone is a mere sound. */
function isPraise({ text }: Sentence): boolean {
  return PRAISE.test(text) && text.split(' ').length > 2
}

/** Leaves something to do for us, if only to answer. */
function isToBeDone(said: Sentence): boolean {
  return said.isBuyer && !said.isSmallTalk && (isConcern(said) || said.isQuestion)
}

type Weight = (said: Sentence) => boolean | number

/** What people ask about, how far a sentence tells of it, and which come near to that. The first that a question names is meant. */
const SUBJECTS: [asked: RegExp, weightOf: Weight, nearnessOf?: Weight][] = [
  [/\b(promis\w+|tasks?|to-?dos?)\b/i, ({ isPromise }) => isPromise, ({ date }) => date !== undefined],
  [/\b(ask(ed)?|questions?)\b/i, (said) => said.isQuestion && 1 + Number(said.isBuyer)],
  [/\b(cares?d?|matters?|important)\b/i, (said) => said.isWish || isConcern(said)],
  [
    /\b(concern|worr[yi]|problem|issue|risk|trouble|objection|doubt|complain|unhappy|angry|upset|wrong|stuck|against|refuse)/i,
    (said) => isConcern(said) && 1 + Number(said.isBuyer)
  ],
  [/\b(happy|satisfied|mood|feel\w*)\b/i, (said) => said.isBuyer && !said.isSmallTalk && (isConcern(said) || isPraise(said))],
  [/\bexpects?\b|\b(of|from) us\b|^want$/i, ({ isWish, isBuyer, text }) => isWish || (isBuyer && REQUEST.test(text)), isToBeDone],
  [/\b(needs?|wants?|wish)\b/i, ({ isWish }) => isWish, isToBeDone],
  [/\bwhen\b.*\b(meet|talk|speak|call|see)\b/i, ({ isPromise, date }) => isPromise && date !== undefined, ({ date }) => date !== undefined],
  [
    /\b(when|how soon|deadline|timeline|timing)\b/i,
    (said) => tellOf(TIMING, said)?.weight ?? 0,
    ({ date, isPromise }) => date !== undefined && !isPromise
  ],
  [
    DECISION.words,
    (said) => tellOf(DECISION, said)?.weight ?? 0,
    ({ isBuyer, people, text }) => isBuyer && (people.length > 0 || OFFICE.test(text))
  ],
  [/\b(budget|afford|spend|pay)\b/i, (said) => tellOf(BUDGET, said)?.weight ?? 0, ({ isBuyer, amount }) => isBuyer && amount !== undefined],
  [/\b(pric\w+|costs?|offer|quote|discount|fees?|much|money)\b/i, ({ amount }) => amount !== undefined],
  [/\b(competitors?|competition|alternatives?|vendors?|providers?)\b/i, ({ isRefusal }) => isRefusal]
]

/**
 * How well sentences fit a question: by its subject, and by its other telling words in them or in what they answer. Taken loosely, also
 * what comes near to the subject fits, and a word that begins alike.
 */
export function fitFor(question: string, words: string[], isLoose = false): (said: Sentence) => number {
  const [naming, weightOf, nearnessOf] = SUBJECTS.find(([asked]) => asked.test(question)) ?? []
  const about = words.filter((word) => !naming?.test(word))
  const has = (said: Sentence | undefined, word: string) =>
    said !== undefined && (said.words.includes(word) || (isLoose && said.words.some((other) => beginAlike(word, other))))
  return (said) => {
    const hits = about.map((word) => (has(said, word) ? 2 : Number(has(said.asked, word))))
    const weight = (isLoose ? nearnessOf : weightOf)?.(said) ?? 0
    return hits.reduce((sum, hit) => sum + hit, weight === true ? 2 : Number(weight))
  }
}

/** As "expect" and "expectation" do. */
function beginAlike(one: string, other: string): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  return short.length > 4 && long.startsWith(short.slice(0, -1))
}
