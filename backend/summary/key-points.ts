import { discoveryChecklist } from '../insights/discovery-checklist.ts'
import { followUpFeed } from '../insights/follow-up-feed.ts'
import type { Finding } from '../insights/insight-records.ts'
import { statementsBehind } from '../insights/playbook.ts'
import type { Statement } from '../insights/statements.ts'
import { peopleIn } from '../language/people.ts'
import { AMOUNT, dateIn, FIGURE } from '../language/quantities.ts'
import { isSmallTalk, withoutLeadIn, type Said } from '../language/sentences.ts'
import { contentWords, stem } from '../language/topics.ts'

export interface KeyPoint extends Said {
  /** What it tells of the deal, such as "Budget". */
  about?: string
}

/** What an agent found, under the name of its slot. */
interface NamedFinding {
  name: string
  kind: 'single' | 'list'
  finding: Finding
}

const MAX_KEY_POINTS = 8
/** So many there are at least, if the buyer has said as much. */
const MIN_KEY_POINTS = 5
const MAX_NOTES = 5
const MIN_WORDS = 5
const PLEASANT_QUESTION = /\bhow (?:was|were|are you|is your)\b/i
/** So many sentences can lie between a pleasant question and the end of its answer. */
const PLEASANT_REACH = 3

/** What has one answer goes first. Questions are for the feed, and next steps have a list of their own. */
const TELLING_SLOTS = [...discoveryChecklist.slots, ...followUpFeed.slots]
  .filter(({ key }) => key !== 'question' && key !== 'next_step')
  .sort((one, other) => Number(one.kind === 'list') - Number(other.kind === 'list'))

/** What live insights would have found by the end. */
export function findingsIn(statements: Statement[]): NamedFinding[] {
  return TELLING_SLOTS.flatMap(({ name, kind, find }) => find(statements).map(([, finding]) => ({ name, kind, finding })))
}

/** First what was found, then the other sentences that tell most by their figures, dates, names and the cues. */
export function keyPointsOf(statements: Statement[], findings: NamedFinding[], nextSteps: Statement[], cues: string[]): KeyPoint[] {
  const labels = new Map<Statement, string>()
  for (const { name, kind, finding } of findings) {
    const [said] = statementsBehind(finding, statements)
    const isRepeated = [...labels.keys()].some(({ text }) => text === said?.text)
    if (said && !isRepeated && !(kind === 'list' && nextSteps.includes(said))) labels.set(said, name)
  }
  const cueWords = new Set(cues.flatMap(contentWords).map(stem))
  const candidates = statements
    .filter((said, index) => labels.has(said) || (isStatement(said) && !nextSteps.includes(said) && !isPleasantReply(statements, index)))
    .map((said) => ({ said, signs: signsIn(said.text, cueWords) }))
  const best = candidates
    .filter(({ said, signs }) => labels.has(said) || signs >= 1)
    // A seller knows their own words.
    .map(({ said, signs }) => ({ said, rank: signs + (labels.has(said) ? 2 : 0) + (said.isBuyer ? 2 : 0) }))
    .sort((one, other) => other.rank - one.rank)
    .slice(0, MAX_KEY_POINTS)
    .map(({ said }) => said)
  const others = candidates.flatMap(({ said }) => (said.isBuyer && !best.includes(said) ? said : []))
  others.sort((one, other) => contentWords(other.text).length - contentWords(one.text).length)
  best.push(...others.slice(0, Math.max(0, MIN_KEY_POINTS - best.length)))
  const found = [...labels].flatMap(([said, about]) => (best.includes(said) ? { ...said, about } : []))
  return [...found, ...statements.filter((said) => best.includes(said) && !labels.has(said))]
}

/** What was typed. It often has the names right that a recogniser mistakes. Of many lines, those that tell most. */
export function tellingNotes(notes: string[]): string[] {
  const signsOf = (note: string) => signsIn(note, new Set())
  const lines = notes.filter((note) => contentWords(note).length > 0 || signsOf(note) > 0)
  const best = lines.toSorted((one, other) => signsOf(other) - signsOf(one)).slice(0, MAX_NOTES)
  return lines.filter((note) => best.includes(note))
}

function isStatement({ text, isQuestion, isBuyer }: Statement): boolean {
  return (
    !isQuestion &&
    !isSmallTalk(text) &&
    withoutLeadIn(text).split(/\s+/).length >= MIN_WORDS &&
    contentWords(text).length > (isBuyer ? 0 : 1)
  )
}

/** "It was lovely, we were at the lake" answers "How was your holiday?", and is as little of a point. */
function isPleasantReply(statements: Statement[], index: number): boolean {
  const replying = statements[index]!.speaker
  const before = statements.slice(Math.max(0, index - PLEASANT_REACH), index).findLast(({ speaker }) => speaker !== replying)
  return before !== undefined && PLEASANT_QUESTION.test(before.text)
}

function signsIn(text: string, cueWords: Set<string>): number {
  const cued = contentWords(text).filter((word) => cueWords.has(stem(word))).length
  const signs = [AMOUNT.test(text), FIGURE.test(text), dateIn(text) !== undefined]
  return signs.filter(Boolean).length + (Math.min(cued, 2) + Math.min(peopleIn(text).length, 1)) / 2
}
