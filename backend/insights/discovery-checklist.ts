import { STATE_RANK, type ItemState } from '#packages/live-insights/index.ts'
import { peopleIn } from '../language/people.ts'
import { AMOUNT, dateIn, withoutDate } from '../language/quantities.ts'
import { capitalised, isNextStep, joinNames } from '../language/sentences.ts'
import type { Finding } from './insight-records.ts'
import { evidenceOf, type Playbook, type SlotRule } from './playbook.ts'
import type { Statement } from './statements.ts'

const MAX_QUOTES = 3

/** How many of the buyer's sentences can lie between a question and its answer. */
const ANSWER_REACH = 1
const MIN_ANSWER_WORDS = 4

const BUDGET = /\b(budget|approved|afford|can spend|set aside)\b/i
const EXPECTED_PRICE =
  /\b(thinking of|expect(ed|ing)?|(can|could|would|will|willing to|want to|like to) (\w+ )?(pay|spend)|be worth|limit|maximum|more than|at most|up to|(come|go) down to)\b/i
const SUM_AT_HAND = new RegExp(`\\b(?:have|got) (?:(?:about|around|only) )?(?:${AMOUNT.source}) (?:for|left|available|to spend)\\b`, 'i')
const OUT_OF_REACH = /\b(can't|cannot|can not|don't have|do not have|no budget|not approved)\b/i
const DECISION =
  /\b(decides?|decision|signs? off|approve|approval|has to agree|(final|last) (say|word)|makes? (the|that) call|procurement|(check|talk|speak|discuss) (this |that |it )?with (my|our)|(have|need|got) to ask (?!you\b|for\b)|run (it|this|that) (by|past))\b/i
/** "Anything above that goes to George, our chief executive." */
const PASSED_UP = /\b(goes|take|bring|forward(ed)?|pass(ed)?) ((it|this|that) )?to (\S+ )?(the|our|my)\b/i
const OWN_DECISION = /\b(i|my) (\S+ ){0,2}(decide|decision|sign|approve|(final|last) (say|word)|make (the|that) call)\b/i
const NOT_OWN_DECISION = /\b(i (don't|do not|can't|cannot) (\w+ )?(decide|sign|make)|not my (decision|call))\b/i
const NEED =
  /\b((we|i|they) (really |still )?(need|want|miss|would like)|(?<!\b(no|not a) )problem|headache|struggl\w+|pain|too (slow|long|much time)|by hand|mess|chaos|(hard|difficult) to|nobody (knows|knew|can|could)|wrong|error|broken|(was|is|were) down|(does not|doesn't|did not|didn't) work|lost)\b/i
/** What is needed, up to the next clause: "a planner for the night shift". */
const NEEDED = /\b(?:need|want|would like) ((?!(?:for|in|on|at|by|from|with|is|it|and|that)\b)[^,;:]+)/i
const TIMING = /\b(start|begin|go live|roll|launch|decide|deadline|closes?|ends?|ready|running|in place|bring|need (it|this))\b/i
const UNKNOWN = /\b((don't|do not) know|not sure|no idea)\b/i
const DECLINED = /\b((can't|cannot|won't|rather not) (say|share|tell|discuss)|confidential)\b/i
const PROMISED = /\b(?:i'll|i will|we'll|we will|let's|please) (.+)/i
const ASSENT = /^(yes|sure|good|great|perfect|okay|agreed|of course|sounds good|that works|\w+day works|thank you)\b/i
/** What a seller says of the buyer, not only to them: "you want to start in May", and not "I will tell you in May". */
const OF_BUYER = /\byour\b|(?<!\b(tell|send|show|give|call|get|ask|let|thank|and|for|to|with) )\byou\b/i

interface Topic {
  isAbout: (text: string) => boolean
  /** Whether the buyer's reply to a question is about it, whatever its words. */
  isAsked: (question: string) => boolean
  valuesOf: (statement: Statement, isAnswer: boolean) => Finding['values']
}

/** What a seller wants to have learned by the end of a first call. */
export const discoveryChecklist: Playbook = {
  name: 'discovery',
  title: 'Discovery',
  layout: 'checklist',
  slots: [
    {
      key: 'budget',
      name: 'Budget',
      description: 'How much they can spend, and whether it is approved.',
      fields: [{ key: 'amount', name: 'Amount', type: 'text' }],
      ...single({
        isAbout: (text) => BUDGET.test(text) || SUM_AT_HAND.test(text) || (EXPECTED_PRICE.test(text) && AMOUNT.test(text)),
        isAsked: (question) => BUDGET.test(question) || EXPECTED_PRICE.test(question),
        valuesOf: ({ text }) => ({ amount: OUT_OF_REACH.test(text) ? undefined : text.match(AMOUNT)?.[0] })
      })
    },
    {
      key: 'decision',
      name: 'Who decides',
      description: 'Who signs, and who else has to agree.',
      fields: [{ key: 'people', name: 'People', type: 'person[]' }],
      ...single({
        isAbout: (text) => DECISION.test(text) || (PASSED_UP.test(text) && peopleIn(text).length > 0),
        isAsked: (question) => DECISION.test(question) || /\bwho\b.*\b(signs?|involved|responsible|in charge)\b/i.test(question),
        valuesOf: decidersIn
      })
    },
    {
      key: 'need',
      name: 'Need',
      description: 'What troubles them today, and what they want instead.',
      kind: 'list',
      fields: [{ key: 'raised_by', name: 'Raised by', type: 'person' }],
      find: (statements) =>
        statements
          .filter(({ isBuyer, isQuestion, text }) => isBuyer && !isQuestion && NEED.test(text))
          .map((said) => [said.id, findingOf([said], 'confirmed', { raised_by: said.speaker ?? undefined }, said.text.match(NEEDED)?.[1])])
    },
    {
      key: 'timing',
      name: 'Timing',
      description: 'When they decide, and when it has to be running.',
      fields: [{ key: 'when', name: 'When', type: 'date' }],
      ...single({
        isAbout: (text) =>
          /\b(deadline|timeline|timing)\b/i.test(text) || (TIMING.test(withoutDate(text)) && !!dateIn(text) && !isNextStep(text)),
        isAsked: (question) =>
          /\b(when|how soon|what date)\b/i.test(question) && (TIMING.test(question) || /\b(answer|tell|know)\b/i.test(question)),
        valuesOf: ({ text }) => ({ when: dateIn(text) })
      })
    },
    {
      key: 'next_step',
      name: 'Next step',
      description: 'Who does what after this call, and by when.',
      kind: 'list',
      fields: [
        { key: 'owner', name: 'Owner', type: 'person' },
        { key: 'due', name: 'Due', type: 'date' },
        { key: 'agreed', name: 'Agreement', type: 'agreement' }
      ],
      find: (statements) => statements.flatMap((said, index) => nextStep(said, statements[index + 1]))
    }
  ]
}

/** A slot with one answer: the strongest that was given, and the later of two that are as strong. */
function single({ isAbout, isAsked, valuesOf }: Topic): Pick<SlotRule, 'kind' | 'find'> {
  const find: SlotRule['find'] = (statements) => {
    const isInternal = !statements.some(({ isBuyer }) => isBuyer)
    const heard = statements.flatMap((said, index) => {
      // What a seller tells of other customers is no news of this one.
      if (!said.isBuyer && !isInternal && !OF_BUYER.test(said.text)) return []
      const isAnswer = isReply(statements, index, isAsked)
      const values = valuesOf(said, isAnswer)
      const isTelling = isAbout(said.text) || (isAnswer && (isDefinite(values) || said.text.split(/\s+/).length >= MIN_ANSWER_WORDS))
      return isTelling && !said.isQuestion ? { said, values, state: stateOf(said, values) } : []
    })
    const answers = heard.reverse()
    const [best] = answers.sort((one, other) => weightOf(other) - weightOf(one))
    if (!best) return []
    // The page calls the quotes the buyer's words, so ours are among them only where the answer rests on them.
    const quoted = answers.flatMap(({ said }) => (said.isBuyer || said === best.said ? said : [])).slice(0, MAX_QUOTES)
    // Several may have a say, and be named one by one.
    const people = withoutRepeats(
      answers.toReversed().flatMap(({ state, values }) => (state === best.state && (values.people as string[])) || [])
    )
    const values = people.length > 0 ? { people } : best.values
    return [['answer', findingOf(quoted, best.state, values, summaryOf(values))]]
  }
  return { kind: 'single', find }
}

/** What the buyer says outweighs a guess, also when it is that they don't know, and a definite guess outweighs a mere mention. */
function weightOf({ state, values }: Pick<Finding, 'values'> & { state: ItemState }): number {
  if (state !== 'inferred') return STATE_RANK[state]
  return isDefinite(values) ? -1 : -2
}

function isDefinite(values: Finding['values']): boolean {
  return Object.values(values).some(Boolean)
}

/** Only the buyer can confirm, and only by being definite. */
function stateOf({ isBuyer, text }: Statement, values: Finding['values']): ItemState {
  if (!isBuyer) return 'inferred'
  if (DECLINED.test(text)) return 'declined'
  if (UNKNOWN.test(text)) return 'buyer_unknown'
  return isDefinite(values) ? 'confirmed' : 'inferred'
}

/** Whether the buyer answers such a question with this sentence. */
function isReply(statements: Statement[], index: number, isAsked: Topic['isAsked']): boolean {
  if (!statements[index]?.isBuyer) return false
  const before = statements.slice(Math.max(0, index - 1 - ANSWER_REACH), index).reverse()
  const question = before.find(({ isBuyer }) => !isBuyer)
  return question?.isQuestion === true && isAsked(question.text)
}

function decidersIn({ text, speaker, isBuyer }: Statement, isAnswer: boolean): Finding['values'] {
  const isNamed = isAnswer && /(?<!\b(not|let|give|tell|ask) )\b(me|myself|ourselves|and i|i do)\b/i.test(text)
  const isSelf = (OWN_DECISION.test(text) || isNamed) && !NOT_OWN_DECISION.test(text)
  // "He is our finance director" tells of somebody who was named before.
  const named = /^(he|she)( is|'s)\b/i.test(text) ? [] : peopleIn(text)
  const people = [...new Set([...(isBuyer && isSelf ? [speaker ?? 'the buyer'] : []), ...named])]
  return { people: people.length > 0 ? people : undefined }
}

/** Neither "Martin" nor "Finance director" beside "Martin (finance director)". */
function withoutRepeats(people: string[]): string[] {
  const different = [...new Set(people)]
  const wordsOf = (person: string): string[] => person.toLowerCase().match(/\p{L}+/gu) ?? []
  const isWithin = (one: string, other: string) => one !== other && wordsOf(one).every((word) => wordsOf(other).includes(word))
  return different.filter((one) => !different.some((other) => isWithin(one, other)))
}

/** A promise is a next step; it is confirmed once the buyer has made it or has said yes to it. */
function nextStep(said: Statement, reply: Statement | undefined): [string, Finding][] {
  if (said.isQuestion || !isNextStep(said.text)) return []
  const agreed = said.isBuyer || (reply?.isBuyer && ASSENT.test(reply.text)) || undefined
  const values = { owner: said.speaker ?? undefined, due: dateIn(said.text), agreed }
  return [[said.id, findingOf([said], agreed ? 'confirmed' : 'inferred', values, said.text.match(PROMISED)?.[1])]]
}

/** Without a shorter way to say it, the sentence is its own summary. */
function findingOf(quoted: Statement[], state: ItemState, values: Finding['values'], summary = quoted[0]!.text): Finding {
  return { state, summary: capitalised(summary), values, evidence: quoted.map(evidenceOf) }
}

function summaryOf({ amount, people, when }: Finding['values']): string | undefined {
  if (amount) return `A budget of ${String(amount)}`
  return Array.isArray(people) ? joinNames(people) : when?.toString()
}
