import { STATE_RANK, type ItemState } from '#packages/live-insights/index.ts'
import { isNextStep, joinNames } from '../summary/summarise.ts'
import type { Finding } from './insight-records.ts'
import { evidenceOf, subjectOf, type Playbook, type SlotRule } from './playbook.ts'
import type { Statement } from './statements.ts'

const MAX_QUOTES = 3

/** A recogniser writes numbers as words. */
const NUMBER_WORD =
  '(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty|hundred|thousand|million)'
const NUMBER = `(?:\\d+(?:[,.]\\d+)*|${NUMBER_WORD}(?:[ -](?:and )?${NUMBER_WORD})*)`
const MONEY = '(?:euros?|dollars?|pounds?)'
const AMOUNT = new RegExp(`[$€£]${NUMBER}k?|\\b${NUMBER}(?: (?:thousand|million)(?: ${MONEY})?|k| ${MONEY})\\b`, 'i')
const DATE = new RegExp(
  `\\b(?:to(?:day|morrow)|(?:next )?(?:mon|tues|wednes|thurs|fri)day|the week after next|(?:this|next) (?:afternoon|week|month|quarter|year)|(?:the )?end of (?:the |this |next )?(?:week|month|quarter|year)|(?:in|within) ${NUMBER} (?:days|weeks|months)|(?:before|by|in|until) (?:the )?(?:spring|summer|autumn|winter|january|february|march|april|may|june|july|august|september|october|november|december))\\b`,
  'i'
)

const BUDGET = /\b(budget|approved|afford|can spend|set aside)\b/i
const OUT_OF_REACH = /\b(can't|cannot|can not|don't have|do not have|no budget|not approved)\b/i
const DECISION = /\b(decides?|decision|signs? off|approve|approval|has to agree|final say|procurement)\b/i
const OWN_DECISION = /\b(i|my) (\S+ ){0,2}(decide|decision|sign|approve|final say)\b/i
const ROLE = /\b(works council|procurement|board|ceo|cfo|cto|boss|manager|director|finance|legal)\b/gi
const NEED = /\b((we|i|they) (really |still )?(need|want|miss|would like)|problem|headache|struggl\w+|pain|too (slow|long|much time))\b/i
const TIMING = /\b(start|begin|go live|roll|launch|decide|deadline|closes?|ends?|ready|running|in place|bring|need (it|this))\b/i
const UNKNOWN = /\b((don't|do not) know|not sure|no idea)\b/i
const DECLINED = /\b((can't|cannot|won't|rather not) (say|share|tell|discuss)|confidential)\b/i
const PROMISED = /\b(?:i'll|i will|we'll|we will|let's|please) (.+)/i
const ASSENT = /^(yes|sure|good|great|perfect|okay|agreed|of course|sounds good|that works|\w+day works|thank you)\b/i

type Values = (statement: Statement) => Finding['values']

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
      ...single(
        (text) => BUDGET.test(text),
        ({ text }) => ({ amount: OUT_OF_REACH.test(text) ? undefined : text.match(AMOUNT)?.[0] })
      )
    },
    {
      key: 'decision',
      name: 'Who decides',
      description: 'Who signs, and who else has to agree.',
      fields: [{ key: 'people', name: 'People', type: 'person[]' }],
      ...single((text) => DECISION.test(text), decidersIn)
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
          .map((said) => [said.id, findingOf([said], 'confirmed', { raised_by: said.speaker ?? undefined }, subjectOf(said, NEED))])
    },
    {
      key: 'timing',
      name: 'Timing',
      description: 'When they decide, and when it has to be running.',
      fields: [{ key: 'when', name: 'When', type: 'date' }],
      ...single(
        (text) => /\b(deadline|timeline|timing)\b/i.test(text) || (TIMING.test(text) && DATE.test(text) && !isNextStep(text)),
        ({ text }) => ({ when: text.match(DATE)?.[0] })
      )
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
function single(isAbout: (text: string) => boolean, valuesOf: Values): Pick<SlotRule, 'kind' | 'find'> {
  const find: SlotRule['find'] = (statements) => {
    const heard = statements.filter(({ isQuestion, text }) => !isQuestion && isAbout(text))
    const answers = heard.reverse().map((said) => ({ said, values: valuesOf(said), state: stateOf(said, valuesOf(said)) }))
    const [best] = answers.sort((one, other) => weightOf(other) - weightOf(one))
    if (!best) return []
    // The page calls the quotes the buyer's words, so ours are among them only where the answer rests on them.
    const quoted = answers.flatMap(({ said }) => (said.isBuyer || said === best.said ? said : [])).slice(0, MAX_QUOTES)
    // Several may have a say, and be named one by one.
    const people = [...new Set(answers.flatMap(({ state, values }) => (state === best.state && (values.people as string[])) || []))]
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

function decidersIn({ text, speaker, isBuyer }: Statement): Finding['values'] {
  const self = isBuyer && OWN_DECISION.test(text) ? [speaker ?? 'The buyer'] : []
  const roles = (text.match(ROLE) ?? []).map((role) => (/^c.o$/i.test(role) ? role.toUpperCase() : capitalised(role)))
  const people = [...new Set([...self, ...roles])]
  return { people: people.length > 0 ? people : undefined }
}

/** A promise is a next step; it is confirmed once the buyer has made it or has said yes to it. */
function nextStep(said: Statement, reply: Statement | undefined): [string, Finding][] {
  if (said.isQuestion || !isNextStep(said.text)) return []
  const agreed = said.isBuyer || (reply?.isBuyer && ASSENT.test(reply.text)) || undefined
  const values = { owner: said.speaker ?? undefined, due: said.text.match(DATE)?.[0], agreed }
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

function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
