/*
 * Checks the way from stored rows to the engine's messages, for a finished history and for a reply
 * that is still running. Small builders make rows with just the fields a case needs, and the
 * results are compared part by part. toMatchObject leaves unnamed fields open but still fixes the
 * length and order of lists; toEqual is used where it matters that invalid entries are gone.
 */
import { expect, test } from 'vitest'
import { transformInFlightMessages } from './in-flight-history.ts'
import { transformMessages } from './transform-messages.ts'

const reply = (id: string, ...content: unknown[]) => ({ id, role: 'assistant', content })
const text = (said: string, parent_id?: string) => ({ type: 'TEXT', text: said, parent_id })
const call = (tool_id: string, tool_name = 'update', parent_id?: string) => ({ type: 'TOOL_CALL', tool_id, tool_name, parent_id })
/**
 * The fields come last, so a case can replace even the type, as the TOOL_APPROVAL row below does.
 */
const request = (tool_id: string, fields: object) => ({ type: 'DEFERRED_TOOL', tool_id, tool_name: 'update', ...fields })
/**
 * The reply is the only row and therefore the latest one, which lets its requests wait.
 */
const partsOf = (...content: unknown[]) => transformMessages([reply('m', ...content)]).messages[0]?.parts

// The call has no result in these rows, so its state follows from the request. Null or a missing
// output waits, while false and an empty output are answers. Approvals stand under toolRequests
// and the rest under deferredTools, where an unknown kind reads as "external" and does not wait.
test.each([
  [{ deferred_kind: 'approval', approved: null }, 'input-available', { toolRequests: [{ deferredKind: 'approval' }], agentName: '' }],
  [
    { deferred_kind: 'approval', approved: false, denial_reason: 'No', agent_name: 'crm' },
    'output-available',
    { toolRequests: [{ resolvedStatus: 'rejected', resolvedReason: 'No' }], agentName: 'crm' }
  ],
  [{ type: 'TOOL_APPROVAL', approved: true }, 'output-available', { toolRequests: [{ resolvedStatus: 'approved' }] }],
  [{ deferred_kind: 'external' }, 'input-available', { deferredTools: [{ deferredKind: 'external' }], output: null }],
  [{ deferred_kind: 'external', output: '' }, 'output-available', { deferredTools: [{ resolvedOutput: '' }] }],
  [{ deferred_kind: 'other' }, 'output-available', { deferredTools: [{ deferredKind: 'external' }] }]
])('a call with the request %j is %s', (fields, state, data) => {
  expect(partsOf(call('a'), request('a', fields))).toMatchObject([{ type: 'tool-update', state }, { data }])
})

// Reply d holds only null and an unknown type, so b remains the latest reply that shows something
// and keeps waiting. The undecided request of a no longer waits and its call counts as done. The
// user's message c stays although it has no parts; d is dropped.
test('only the last reply that shows something can wait, and a reply without parts is left out', () => {
  const waiting = (id: string) => reply(id, call(id), request(id, { deferred_kind: 'approval' }))
  const { messages } = transformMessages([waiting('a'), waiting('b'), { id: 'c', role: 'user' }, reply('d', null, { type: 'NEW' })])
  expect(messages).toMatchObject([
    { parts: [{ state: 'output-available' }, {}] },
    { parts: [{ state: 'input-available' }, {}] },
    { parts: [] }
  ])
})

// The request belongs to a step of the subagent, not to the subagent's own call. A rejected step
// therefore does not finish the subagent: with false and no result it is still running.
test.each([
  [null, undefined, 'input-available'],
  [false, undefined, 'input-available'],
  [true, 'Found', 'output-available']
])('a subagent whose request was decided with %s and whose result is %s is %s', (approved, result, state) => {
  const asks = request('t', { deferred_kind: 'approval', parent_id: 's', approved })
  expect(partsOf({ ...call('s', 'subagent'), result }, call('t', 'update', 's'), asks)).toMatchObject([{ state }, {}, {}])
})

// The number in an entry's id is its place among the steps: text 0, the search 1, reasoning 2. The
// request stays outside the transcript because the user has to see and answer it in the message.
// The text under build_flow remains an ordinary part, as that tool runs inline.
test("a subagent's steps go into its transcript, but for its requests and the steps of an inline one", () => {
  const steps = [text('Looking', 's'), call('t', 'search', 's'), { type: 'REASONING', content: 'Hm', parent_id: 's' }]
  const asks = request('t', { deferred_kind: 'approval', parent_id: 's' })
  expect(partsOf(call('s', 'subagent'), ...steps, asks, call('f', 'build_flow'), text('Inline', 'f'))).toMatchObject([
    { type: 'tool-subagent' },
    { id: 's', data: { parts: [{ id: 'history-text-0' }, { toolName: 'search', state: 'done' }, { id: 'history-reasoning-2' }] } },
    { type: 'data-tool-approvals-request' },
    { type: 'tool-build_flow' },
    { type: 'text', text: 'Inline' }
  ])
})

// Each row mixes valid and invalid values: the odd target falls back to a chat message, while
// "fax", the span anchor without its offsets, the components 3 and the prompt 1 disappear.
test('what stands beside a message is kept where it is valid', () => {
  const span = { start_index: 0, end_index: 1 }
  const source = { kind: 'query_basis', ref: 'r', anchor: { type: 'point', offset: 0 }, payload: {} }
  // The rest pattern gathers everything but the messages, so the last comparison also fails when
  // an unexpected map turns up.
  const { messages, ...maps } = transformMessages([
    {
      id: 'u',
      role: 'user',
      content: [{ type: 'ANNOTATION', target: { kind: 'odd' }, excerpt: 'This', comment: '' }],
      attachments: [{ s3_key: 'k', original_filename: 'a.pdf', mime_type: 'application/pdf' }],
      application_bindings: { components: 3 }
    },
    {
      ...reply('m', text('A')),
      citations: ['web', 'fax'].map((source_entity) => ({ source_entity, citing_span: span })),
      source_citations: [source, { ...source, anchor: { type: 'span' } }],
      feedback: 'positive',
      total_input_tokens: 0,
      followup_prompts: [1, 'And?']
    }
  ])
  expect(messages.map(({ parts }) => parts)).toEqual([
    [
      { type: 'data-annotation', data: { target: { kind: 'chat_message', excerpt: 'This' } } },
      { type: 'file', mediaType: 'application/pdf', filename: 'a.pdf', url: '' }
    ],
    [
      { type: 'text', text: 'A' },
      { type: 'data-citation', data: { source_entity: 'web', citing_span: span } },
      { type: 'data-source-citation', id: 'r', data: source }
    ]
  ])
  // An input count of 0 is still a count: it yields an entry, and the missing output count becomes
  // 0.
  expect(maps).toEqual({
    bindingsMap: {},
    feedbackByMessageId: { m: 'positive' },
    attachmentsByMessageId: { u: [{ s3Key: 'k', filename: 'a.pdf', mediaType: 'application/pdf' }] },
    tokenUsageByMessageId: { m: { inputTokens: 0, outputTokens: 0 } },
    followupPromptsByMessageId: { m: ['And?'] }
  })
})

// Half a text is left out, and a reply with no tool call then has no parts and goes with it.
test('of a reply that is running only the tool calls stay', () => {
  expect(transformInFlightMessages([reply('m', text('Half'), call('a'))]).messages).toMatchObject([{ parts: [{ toolCallId: 'a' }] }])
  expect(transformInFlightMessages([reply('m', text('Half'))]).messages).toEqual([])
})
