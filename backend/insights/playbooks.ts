/*
 * Turns the sentences of a meeting into findings, slot by slot, for a checklist and a feed. Each
 * slot gets its find function from one of two builders: single weighs what was told about a
 * subject and keeps one answer, while list makes a finding of each sentence that its rule accepts.
 * raised is a list whose rule looks for what the buyer brought up and for our reply. Both builders
 * end in findingOf, which adds the time and the evidence. The sentences must come in the order of
 * speech, as their place alone tells earlier from later.
 */
import type { AgentFieldDefinition, ItemState } from '#packages/live-insights/index.ts'
import { ASSENT, canReply, capitalised, contextOf, joinNames, type Sentence } from '../language/sentences.ts'
import { BUDGET, DECISION, isBudgetAlone, isConcern, tellOf, TIMING, type Matter } from '../language/subjects.ts'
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
  /**
   * The keys must be those that find writes into a finding's values: presentItem reads the values
   * by them and passes over a value under another key.
   */
  fields: AgentFieldDefinition[]
  /** All that the meeting holds for this slot so far, each by a name that it keeps as the meeting goes on. */
  find(sentences: Sentence[]): [name: string, Finding][]
}

const MAX_QUOTES = 3
const RAISED_BY: AgentFieldDefinition = { key: 'raised_by', name: 'Raised by', type: 'person' }

const UNKNOWN = /\b((don't|do not) know|not sure|no idea)\b/i
const DECLINED = /\b((can't|cannot|won't|rather not) (say|share|tell|discuss)|confidential)\b/i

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
        ...single({ key: 'amount', name: 'Amount', type: 'text' }, BUDGET)
      },
      {
        key: 'decision',
        name: 'Who decides',
        description: 'Who signs, and who else has to agree.',
        ...single({ key: 'people', name: 'People', type: 'person[]' }, DECISION)
      },
      {
        key: 'need',
        name: 'Need',
        description: 'What troubles them today, and what they want instead.',
        ...list([RAISED_BY], (said) => {
          const { isBuyer, isQuestion, isWish, isRefusal, speaker } = said
          // A wish does not count when it is put as a question, comes with a refusal or is one
          // that isBudgetAlone picks out.
          const isNeed = isBuyer && !isQuestion && isWish && !isRefusal && !isBudgetAlone(said)
          return isNeed ? { state: 'confirmed', values: { raised_by: speaker ?? undefined } } : undefined
        })
      },
      {
        key: 'timing',
        name: 'Timing',
        description: 'When they decide, and when it has to be running.',
        ...single({ key: 'when', name: 'When', type: 'date' }, TIMING)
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
            // What the buyer promises is agreed by itself; our promise needs the buyer's assent in
            // the reply that list passes on. The last undefined replaces false, so a promise
            // without assent has no agreement value at all.
            const agreed = said.isBuyer || (next?.isBuyer && ASSENT.test(next.text)) || undefined
            // A bare "Will do" names no day, so it takes the one from the sentence that questionOf
            // finds for it, if there is one.
            const values = { owner: said.speaker ?? undefined, due: said.date ?? questionOf(said)?.date, agreed }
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
        ...raised(isConcern)
      }
    ]
  }
]

/**
 * Keys are looked up here without their playbook, so of two slots with the same key only the first
 * would be found.
 */
export const SLOT_RULES = PLAYBOOKS.flatMap(({ slots }) => slots)

/** A slot with one answer: what weighs most, and of equals the last. */
function single(field: AgentFieldDefinition, matter: Matter): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  const find: SlotRule['find'] = (sentences) => {
    // Reversed because toSorted keeps the order of equals: weights 2, 3, 3 become 3, 3, 2, and the
    // first is then the 3 that was said last.
    const told = sentences.flatMap((said) => tellOf(matter, said) ?? []).reverse()
    const [best] = told.toSorted((one, other) => other.weight - one.weight)
    if (!best) return []
    const { said, value, weight } = best
    const summary = capitalised(value ? joinNames([value].flat()) : said.text)
    // These follow the best one from the latest back to the earliest, whatever they weigh, so the
    // cut in findingOf drops the oldest first.
    const others = told.flatMap((one) => (one === best ? [] : one.said))
    // The name is constant, so a later and better answer still belongs to the same item.
    return [['answer', findingOf([said, ...others], { state: stateOf(said, weight), summary, values: { [field.key]: value } })]]
  }
  return { kind: 'single', fields: [field], find }
}

/** Only the buyer can confirm, and only by being definite. */
function stateOf({ isBuyer, text }: Sentence, weight: number): ItemState {
  // A refusal to say goes before not knowing: "Not sure, that is confidential" is declined.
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
    // This walks through a reversed copy, so the caller's array keeps its order, and the findings
    // are turned back at the end.
    const findings = sentences.toReversed().flatMap<[string, Finding]>((said) => {
      // "I see" is no reply.
      if (said.words.length > 0 || ASSENT.test(said.text)) next.set(said.isBuyer, said)
      const following = next.get(!said.isBuyer)
      // A sentence that is tied to another question is no reply to this one. One that is tied to
      // none may be.
      const isMeant = following && canReply(said, following) && (following.asked ?? said) === said
      const finding = rule(said, isMeant ? following : undefined)
      const summary = [questionOf(said) ?? [], said].flat().map(({ text }) => capitalised(text))
      // The sentence's id names the finding, so the name does not depend on how many findings come
      // before it.
      return finding ? [[said.id, findingOf([said], { ...finding, summary: summary.join(' – ') })]] : []
    })
    return findings.reverse()
  }
  return { kind: 'list', fields, find }
}

/** "Will do" and "Works" say nothing without the question. */
function questionOf(said: Sentence): Sentence | undefined {
  return said.words.length < 2 ? contextOf(said) : undefined
}

/** What the buyer asked or held against the offer, so that none of it goes unanswered. */
function raised(isMeant: (said: Sentence) => boolean): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  return list([RAISED_BY, { key: 'reply', name: 'Our reply', type: 'text' }], (said, next) => {
    // A question has its own reply already. An objection takes what our side says next, unless
    // that is a question, small talk or without a telling word.
    const reply = said.isQuestion ? said.reply : next?.words.length && !next.isQuestion && !next.isSmallTalk ? next : undefined
    return said.isBuyer && isMeant(said) ? { state: null, values: { raised_by: said.speaker ?? undefined, reply: reply?.text } } : undefined
  })
}

/** The page shows the evidence as the buyer's words, with the time that they have in the transcript and in the summary. */
function findingOf(said: Sentence[], finding: Omit<Finding, 'saidMs' | 'evidence'>): Finding {
  // Our own sentences are never quoted, so a finding that rests on them alone has no evidence.
  const quoted = said.filter(({ isBuyer }) => isBuyer).slice(0, MAX_QUOTES)
  // The first sentence sets the time, even when it is ours and not quoted, so said must not be
  // empty.
  return {
    ...finding,
    saidMs: said[0]!.startMs,
    evidence: quoted.map(({ text, startMs }) => ({ quote: capitalised(text), end_ms: startMs }))
  }
}
