/*
 * Changes the stage or amount of deals in two turns. The first reads the wish from the text and
 * either asks for what is missing or yields an approval request per deal, without touching a
 * record. The second takes the answered calls, checks their input against the same schema, updates
 * the records and reports each outcome under the id of its call. An announced call and its request
 * must therefore carry the same id.
 */
import * as z from 'zod'
import { ChatDataPartType, type ToolRequest } from '#packages/chat-core/model/index.ts'
import type { AnsweredToolCall } from '../chat/assistant-turn.ts'
import type { PipelineRecord } from '../storage/object-records.ts'
import { stages } from '../team/customers.ts'
import { dealLine } from './deal-answers.ts'
import type { Chunks } from './reply.ts'
import type { Request } from './request.ts'
import { stageOf } from './wording.ts'

const AGENT_NAME = 'ask_kiroa'
export const CHANGE_TOOL = 'update_opportunities'

/**
 * Types the proposal and checks it again when the answer comes back, since the arguments may have
 * been modified. An absent stage or amount means that it stays as it is. The stage is held by its
 * display name, which settleDealChanges turns back into an id.
 */
const changeSchema = z.object({
  opportunity: z.object({ id: z.string(), name: z.string() }),
  stage: z.enum(stages.map(({ display_value }) => display_value)).optional(),
  amount: z.number().nonnegative().optional()
})
type Change = z.infer<typeof changeSchema>

/** Proposes a new stage or amount and waits for approval. What the text leaves open is asked back, once. */
export function* proposeDealChange(request: Request): Chunks {
  const { reply, records, turn, namedDeals, openMeeting } = request
  const deals = namedDeals.length > 0 ? namedDeals : request.dealsOf(openMeeting?.account_id_list ?? [])
  const wish = wishIn(request.text)
  const known = records.of('pipeline').all()
  const dealOptions = known.map((deal) => ({ label: deal.display_name, description: stageOf(deal) }))
  const stageOptions = stages.map(({ display_value }) => ({ label: display_value }))
  const questions = [
    ...(deals.length > 0 ? [] : [{ question_text: 'Which deal do you mean?', options: dealOptions }]),
    ...(wish ? [] : [{ question_text: 'Which stage should it move to?', options: stageOptions }])
  ]
  // Must come before the branch that asks, or an answer that did not help would lead to the same
  // question again.
  if (questions.length > 0 && turn.answered.length > 0) {
    return yield* reply.say('I could not tell which deal and which stage or amount you mean, so I changed nothing.')
  }
  if (questions.length > 0) {
    const deferredTools = yield* announce([{ toolName: 'ask_user_input', deferredKind: 'external', input: { questions } }])
    return yield { type: ChatDataPartType.DeferredToolRequest, data: { deferredTools, agentName: AGENT_NAME } }
  }
  yield* reply.say('I will make this change once you approve it.')
  // Several deals share one wish, but each gets a call of its own and can be approved or denied by
  // itself.
  const calls = deals.map((deal) => {
    const input: Change = { opportunity: { id: deal.id, name: deal.display_name }, ...wish }
    return { toolName: CHANGE_TOOL, deferredKind: 'approval' as const, input, alerts: alertsFor(request, deal, input) }
  })
  // The inner yield* runs first, so the calls are announced before this chunk refers to their ids.
  yield { type: ChatDataPartType.ToolApprovalsData, data: { toolRequests: yield* announce(calls), agentName: AGENT_NAME } }
}

/** Makes the approved changes, all before the first chunk: a stop cannot leave half of them undone. */
export function* settleDealChanges({ records, reply }: Request, calls: AnsweredToolCall[]): Chunks {
  const outcomes = calls.map(({ toolCallId, input, answer }) => {
    if (answer.type !== 'tool_approved') return { toolCallId, isDenied: true }
    // Modified arguments replace the input as a whole. If they fail the schema, change is
    // undefined, and the call ends as an error below, just as it does when the deal no longer
    // exists.
    const { data: change } = changeSchema.safeParse(answer.modified_args ?? input)
    const before = change && records.of('pipeline').get(change.opportunity.id)
    if (!before) return { toolCallId }
    // Without a stage in the change nothing matches, and the present stage stays. The ?? for the
    // amount lets a new amount of 0 through, which || would discard.
    const stage_id = stages.find(({ display_value }) => display_value === change.stage)?.id ?? before.stage_id
    return { toolCallId, deal: records.of('pipeline').change(before.id, { stage_id, amount: change.amount ?? before.amount }) }
  })
  for (const { toolCallId, isDenied, deal } of outcomes) {
    if (isDenied) yield { type: 'tool-output-denied', toolCallId }
    else if (deal) yield { type: 'tool-output-available', toolCallId, output: { id: deal.id, stage: stageOf(deal), amount: deal.amount } }
    else yield { type: 'tool-output-error', toolCallId, errorText: 'The deal is gone, or the change does not fit it.' }
  }
  const changed = outcomes.flatMap(({ deal }) => deal ?? [])
  yield* changed.length > 0 ? reply.say('Done. It now reads:', changed.map(dealLine)) : reply.say('I changed nothing.')
}

/** The deals that these calls were about, by name. */
export function dealNamesOf(calls: AnsweredToolCall[]): string {
  return calls.map(({ input }) => changeSchema.safeParse(input).data?.opportunity.name).join(', ')
}

/** The stage and the amount that a text asks for. Of several stages the last counts: "from Demo to Pilot". */
export function wishIn(text: string): Omit<Change, 'opportunity'> | undefined {
  // For "Closed won" only " won" is looked for, with its space, so "we have won" is enough. A
  // stage that does not occur gives -1 and is filtered out below.
  const placeOf = (stage: string) => text.toLowerCase().lastIndexOf(stage.toLowerCase().replace('closed', ''))
  const [stage] = stages
    .map(({ display_value }) => display_value)
    .filter((name) => placeOf(name) >= 0)
    .sort((one, other) => placeOf(other) - placeOf(one))
  // Takes the first number after "to": "to €12,500" gives 12500 and "to 1.5k" gives 1500.
  const [, digits, thousands] = /\bto €?(\d[\d,]*(?:\.\d+)?)(k\b)?/i.exec(text) ?? []
  const amount = digits ? Number(digits.replaceAll(',', '')) * (thousands ? 1000 : 1) : undefined
  // Tests the digits and not the amount, because the text "0" is truthy and the number 0 is not.
  // What was not asked for gets no key: "to Pilot" yields a stage alone.
  return stage || digits ? { ...(stage && { stage }), ...(digits && { amount }) } : undefined
}

/**
 * Gives each call its id, yields the announcements and returns the calls with those same ids for
 * the request that follows.
 */
function* announce(calls: Omit<ToolRequest, 'toolCallId'>[]) {
  const requests = calls.map((call) => ({ ...call, toolCallId: crypto.randomUUID() }))
  for (const { toolCallId, toolName, input } of requests) yield { type: 'tool-input-available' as const, toolCallId, toolName, input }
  return requests
}

function alertsFor({ records, turn }: Request, deal: PipelineRecord, { stage, amount }: Change): object[] {
  const owner = deal.owner_user_id === turn.user.id ? undefined : records.of('user').get(deal.owner_user_id)
  const insteadOf = (field: keyof Change, present: string) => ({
    severity: 'INFO',
    code: `present_${field}`,
    content: `Instead of ${present}`,
    target: { kind: 'input', path: [field] }
  })
  // The approver sees which values would be replaced, and a warning if the deal belongs to another
  // known user. Comparing the amount with undefined keeps the note for an amount of 0.
  return [
    ...(owner ? [{ severity: 'WARNING', code: 'other_owner', content: `This deal belongs to ${owner.display_name}.` }] : []),
    ...(stage ? [insteadOf('stage', stageOf(deal))] : []),
    ...(amount === undefined ? [] : [insteadOf('amount', String(deal.amount))])
  ]
}
