import { valueOf } from '../insights/playbook.ts'
import { statementsIn, type Statement } from '../insights/statements.ts'
import { AMOUNT } from '../language/quantities.ts'
import { capitalised, isNextStep, isSmallTalk, joinNames, type Said } from '../language/sentences.ts'
import { leadingTopic, stem, topicsOf } from '../language/topics.ts'
import { findingsIn, keyPointsOf, tellingNotes, type KeyPoint } from './key-points.ts'

/** What is known of a meeting beside its transcript. */
export interface Background {
  /** The lines that were typed. */
  notes: string[]
  /** The customers that it is linked to, or that were named in it. */
  accounts: string[]
}

export interface Summary {
  title: string
  /** Who talked about what, and what is known of the deal now. */
  gist: string
  /** The same with the first next step. */
  quickTake: string
  speakers: string[]
  keyPoints: KeyPoint[]
  /** The typed lines that belong to the key points. */
  noted: string[]
  /** What somebody promised or asked for. */
  nextSteps: Said[]
}

const MAX_NEXT_STEPS = 6
const MIN_TITLE_WORDS = 4
const MAX_TITLE_LENGTH = 60
const MAX_SUBJECTS = 3
const ANNOUNCEMENT =
  /\b(?:let's|let us|want(?:ed)? to|like to|here to) (?:talk|speak|go|look)(?: \w+)? (?:about|through|over|at) (?:(?:the|our|your|an?) )?(.+)/i
/** So many sums of money are no accident. */
const MIN_SUMS = 3
/** How many sentences can lie between a request and the promise that meets it. */
const REPLY_REACH = 2

/** Tells what a meeting was about from its own words: who spoke, the sentences that matter, the next steps named in them. */
export function summarise(transcript: Said[], { notes, accounts }: Background = { notes: [], accounts: [] }): Summary {
  const statements = statementsIn(transcript)
  const speakers = [...new Set(statements.flatMap(({ speaker }) => speaker ?? []))]
  const topics = subjectsOf(statements, notes, [...speakers, ...accounts])
  const findings = findingsIn(statements)
  const nextSteps = statements.filter(isOpenStep).slice(0, MAX_NEXT_STEPS)
  const keyPoints = keyPointsOf(statements, findings, nextSteps, [...notes, ...topics])

  const people = statements.some(({ speaker }) => speaker === null) && speakers.length > 0 ? [...speakers, 'the other side'] : speakers
  const did = topics.length > 0 ? `talked about ${joinNames(topics)}` : keyPoints.length > 0 ? 'spoke' : 'spoke briefly'
  const facts = findings.filter(({ kind, finding }) => kind === 'single' && finding.state === 'confirmed')
  const gist = [
    `${joinNames(people) || 'The participants'} ${did}.`,
    ...facts.map(({ name, finding }) => `${name}: ${valueOf(finding)}.`)
  ].join(' ')
  const [nextStep] = nextSteps
  return {
    title: titleOf({ notes, accounts }, topics, keyPoints[0] ?? statements.find(isTitle)),
    gist,
    quickTake: nextStep ? `${gist} Next step${nextStep.speaker ? `, from ${nextStep.speaker}` : ''}: ${capitalised(nextStep.text)}` : gist,
    speakers,
    keyPoints,
    noted: tellingNotes(notes),
    nextSteps
  }
}

/** What somebody announced as the subject, then what the conversation came back to. One with several sums of money is about the price. */
function subjectsOf(statements: Statement[], notes: string[], names: string[]): string[] {
  const texts = statements.flatMap(({ text }) => (isSmallTalk(text) ? [] : text))
  const announced = texts.map((text) => leadingTopic(ANNOUNCEMENT.exec(text)?.[1] ?? '')).find(Boolean)
  const isAboutPrice = texts.filter((text) => AMOUNT.test(text)).length >= MIN_SUMS
  const subjects = [...(announced ? [announced] : []), ...(isAboutPrice ? ['price'] : []), ...topicsOf([...texts, ...notes], names)]
  const isNew = (subject: string, index: number) => !subjects.slice(0, index).some((one) => shareWord(one, subject))
  return subjects.filter(isNew).slice(0, MAX_SUBJECTS)
}

function shareWord(one: string, other: string): boolean {
  const stems = one.split(' ').map(stem)
  return other.split(' ').some((word) => stems.includes(stem(word)))
}

/** A request that is met with a promise is part of that promise. */
function isOpenStep({ text, isQuestion, speaker }: Statement, index: number, statements: Statement[]): boolean {
  const replies = statements.slice(index + 1, index + 1 + REPLY_REACH)
  const isMet = isQuestion && replies.some((reply) => reply.speaker !== speaker && !reply.isQuestion && isNextStep(reply.text))
  return isNextStep(text) && !isMet
}

function isTitle({ text, isQuestion }: Statement): boolean {
  return !isQuestion && !isSmallTalk(text) && text.split(/\s+/).length >= MIN_TITLE_WORDS
}

/** What its writer calls it goes first, then the customer. */
export function titleOf({ notes: [note], accounts }: Background, topics: string[] = [], telling?: Said): string {
  if (note) return capitalised(shortened(note))
  if (accounts.length > 1) return shortened(joinNames(accounts))
  if (accounts[0]) return [accounts[0], ...topics.slice(0, 1)].join(': ')
  return capitalised(joinNames(topics.slice(0, 2)) || (telling ? shortened(telling.text) : 'Short call'))
}

function shortened(text: string): string {
  // Notes have an emoji as its name, ":tada:".
  const words = text.replace(/\s*(?<!\w):[\w+-]+:/g, '').trim() || text
  const title = words.replace(/[\s:.,;]+$/, '')
  return title.length <= MAX_TITLE_LENGTH ? title : `${title.slice(0, MAX_TITLE_LENGTH).replace(/\s+\S*$/, '')} …`
}
