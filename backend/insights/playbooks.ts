import type { AgentFieldDefinition, ItemState } from '#packages/live-insights/index.ts'
import { capitalised, contextOf, joinNames, type Sentence } from '../language/sentences.ts'
import { DECIDING, SPENDING, STARTING } from '../language/subjects.ts'
import type { Finding } from './insight-records.ts'

/** What an agent listens for. */
interface Playbook {
  name: string
  title: string
  layout: 'checklist' | 'feed'
  slots: SlotRule[]
}

interface SlotRule {
  /** Unique among all playbooks. */
  key: string
  name: string
  description: string
  kind: 'single' | 'list'
  fields: AgentFieldDefinition[]
  /** All that the meeting holds for this slot so far, each by a name that it keeps as the meeting goes on. */
  find(sentences: Sentence[]): [name: string, Finding][]
}

type Values = Finding['values']

const MAX_QUOTES = 3

const BUDGET = /\bbudget\b|\bwhat .*\b(worth|expect|pay|spend)\b/i
const SUM_AT_HAND = new RegExp(`${SPENDING.source}|\\bhave (about |around |only )?[\\d€$£]|\\bfor (this|it)\\b`, 'i')
const OWN_DECISION = /(?<!\bnot )\b(i|me and|and i) (can |will |have to )?(decide|sign|approve|do)\b|^me\b/i
const TIMING = /\b(when (would|do|did|can|could|will|is|are|should)|how soon|deadline|timeline)\b/i
const MILESTONE = new RegExp(`${STARTING.source}|${DECIDING.source}`, 'i')
const UNKNOWN = /\b((don't|do not) know|not sure|no idea)\b/i
const DECLINED = /\b((can't|cannot|won't|rather not) (say|share|tell|discuss)|confidential)\b/i
const ASSENT = /^(yes|sure|good|great|perfect|okay|agreed|of course|sounds good|that works|\w+day works|thank you)\b/i

export const PLAYBOOKS: Playbook[] = [
  {
    name: 'discovery',
    title: 'Discovery',
    layout: 'checklist',
    slots: [
      {
        key: 'budget',
        name: 'Budget',
        description: 'How much they can spend, and whether it is approved.',
        fields: [{ key: 'amount', name: 'Amount', type: 'text' }],
        ...single(BUDGET, SUM_AT_HAND, ({ amount, text }) => ({
          amount: /\b(can't|cannot|don't have)\b/i.test(text) ? undefined : amount
        }))
      },
      {
        key: 'decision',
        name: 'Who decides',
        description: 'Who signs, and who else has to agree.',
        fields: [{ key: 'people', name: 'People', type: 'person[]' }],
        ...single(DECIDING, DECIDING, ({ people, speaker, text }) => {
          const deciders = [...(OWN_DECISION.test(text) ? [speaker ?? 'The buyer'] : []), ...people.map(capitalised)]
          return { people: deciders.length > 0 ? deciders : undefined }
        })
      },
      {
        key: 'need',
        name: 'Need',
        description: 'What troubles them today, and what they want instead.',
        ...list([{ key: 'raised_by', name: 'Raised by', type: 'person' }], (said) =>
          said.isBuyer && !said.isQuestion && said.isWish
            ? { state: 'confirmed', values: { raised_by: said.speaker ?? undefined } }
            : undefined
        )
      },
      {
        key: 'timing',
        name: 'Timing',
        description: 'When they decide, and when it has to be running.',
        fields: [{ key: 'when', name: 'When', type: 'date' }],
        ...single(TIMING, MILESTONE, ({ date, isPromise }) => ({ when: isPromise ? undefined : date }))
      },
      {
        key: 'next_step',
        name: 'Next step',
        description: 'Who does what after this call, and by when.',
        ...list(
          [
            { key: 'owner', name: 'Owner', type: 'person' },
            { key: 'due', name: 'Due', type: 'date' },
            { key: 'agreed', name: 'Agreement', type: 'agreement' }
          ],
          (said, next) => {
            const agreed = said.isBuyer || (next?.isBuyer && (next.asked ?? said) === said && ASSENT.test(next.text)) || undefined
            const values = { owner: said.speaker ?? undefined, due: said.date, agreed }
            return said.isPromise ? { state: agreed ? 'confirmed' : 'inferred', values } : undefined
          }
        )
      }
    ]
  },
  {
    name: 'follow-ups',
    title: 'Questions and objections',
    layout: 'feed',
    slots: [
      {
        key: 'question',
        name: 'Question',
        description: 'Something that the buyer wants to know.',
        ...raised(({ isQuestion, isSmallTalk }) => isQuestion && !isSmallTalk)
      },
      {
        key: 'objection',
        name: 'Objection',
        description: 'Something that stands in the way of a yes.',
        ...raised(({ isQuestion, isRefusal }) => isRefusal && !isQuestion)
      }
    ]
  }
]

export const SLOT_RULES = PLAYBOOKS.flatMap(({ slots }) => slots)

/**
 * A slot with one answer: what the buyer said outweighs what we said of them, a value outweighs none, and of equals the last counts.
 * The subject tells by itself, in the sentence or in the question that it answers; other words only with a value.
 */
function single(subject: RegExp, valued: RegExp, valuesOf: (said: Sentence) => Values): Pick<SlotRule, 'kind' | 'find'> {
  const find: SlotRule['find'] = (sentences) => {
    const heard = sentences.flatMap((said) => {
      const { text, asked, isBuyer, isQuestion } = said
      const values = valuesOf(said)
      const isDefinite = Object.values(values).some(Boolean)
      const isMeant = [text, asked?.text ?? ''].some((one) => subject.test(one)) || (isDefinite && valued.test(text))
      // What a seller tells of others is no news of this customer.
      const isTold = isBuyer ? isDefinite || !isQuestion : isDefinite && !isQuestion && /\byour?\b/i.test(text)
      return isMeant && isTold ? [{ said, values, weight: Number(isBuyer) * 2 + Number(isDefinite) }] : []
    })
    const [best] = heard.toReversed().sort((one, other) => other.weight - one.weight)
    if (!best) return []
    const { said, values, weight } = best
    const others = heard.map((one) => one.said).filter((one) => one.isBuyer && one !== said)
    const summary = joinNames(Object.values(values).flatMap((value) => (value ? [value].flat().map(String) : []))) || said.text
    const evidence = [said, ...others.toReversed()].slice(0, MAX_QUOTES).map(evidenceOf)
    return [['answer', { state: stateOf(said, weight), summary: capitalised(summary), values, evidence }]]
  }
  return { kind: 'single', find }
}

/** Only the buyer can confirm, and only by being definite. */
function stateOf({ isBuyer, text }: Sentence, weight: number): ItemState {
  if (isBuyer && DECLINED.test(text)) return 'declined'
  if (isBuyer && UNKNOWN.test(text)) return 'buyer_unknown'
  return weight === 3 ? 'confirmed' : 'inferred'
}

/** A slot with each sentence that the rule takes. */
function list(
  fields: AgentFieldDefinition[],
  rule: (said: Sentence, next: Sentence | undefined) => Pick<Finding, 'state' | 'values'> | undefined
): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  const find: SlotRule['find'] = (sentences) => {
    // From the end on, what each side says next is known.
    const next = new Map<boolean, Sentence>()
    const findings = sentences.toReversed().flatMap<[string, Finding]>((said) => {
      next.set(said.isBuyer, said)
      const finding = rule(said, next.get(!said.isBuyer))
      return finding ? [[said.id, { ...finding, summary: inWords(said), evidence: [evidenceOf(said)] }]] : []
    })
    return findings.reverse()
  }
  return { kind: 'list', fields, find }
}

/** "Will do" says nothing without the question. */
function inWords(said: Sentence): string {
  const question = said.words.length === 0 && contextOf(said)
  return (question ? `${capitalised(question.text)} – ` : '') + capitalised(said.text)
}

/** What the buyer asked or held against the offer, so that none of it goes unanswered. */
function raised(isMeant: (said: Sentence) => boolean): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  const fields = [
    { key: 'raised_by', name: 'Raised by', type: 'person' },
    { key: 'reply', name: 'Our reply', type: 'text' }
  ]
  return list(fields, (said, next) => {
    const reply = next?.isQuestion || said.isQuestion ? said.reply : next
    return said.isBuyer && isMeant(said) ? { state: null, values: { raised_by: said.speaker ?? undefined, reply: reply?.text } } : undefined
  })
}

/** The page shows a quote with this time, which is that of the sentence in the transcript and in the summary. */
function evidenceOf({ text, startMs }: Sentence): Finding['evidence'][number] {
  return { quote: capitalised(text), end_ms: startMs }
}
