/*
 * Runs the real transports, room connector and frame parser against stubbed fetch, session and
 * socket functions. The first tests fix how HTTP statuses, URLs and partly unreadable bodies are
 * understood, the later ones which frames are taken and when a room opens a socket.
 */
import { expect, it, vi } from 'vitest'
import { anAgent, aView } from '../test-support/views.ts'
import { createAgentViewTransport } from './agent-view-transport.ts'
import { createRoomConnector } from './room-connector.ts'
import { parseRoomFrame } from './room-frame.ts'

function answering(status: number, body?: unknown) {
  // Without a body the Response gets null, since its constructor throws for a 204 that has one.
  const fetch = vi.fn(async (_url: string) => new Response(body === undefined ? null : JSON.stringify(body), { status }))
  return { fetch, ...createAgentViewTransport({ baseUrl: '', fetch }) }
}
const review = { meetingId: 'm/1', itemId: 'i/1', action: 'resolve', expectedVersion: 1 } as const

// The columns are status, capture, view and review. With 200 the body is an empty object: a
// capture never reads it, a view finds it unreadable and so unavailable, and a review throws.
it.each([
  [204, 'accepted', 'unchanged', 'threw'],
  [200, 'accepted', 'unavailable', 'threw'],
  [401, 'failed', 'unavailable', 'forbidden'],
  [404, 'refused', 'unavailable', 'not_found'],
  [409, 'refused', 'threw', 'threw'],
  [503, 'failed', 'threw', 'threw']
])('reads status %d as a capture that is %s, a view that is %s and a review that is %s', async (status, ...expected) => {
  const transport = answering(status, status === 204 ? undefined : {})
  const outcomes = [
    transport.capture('m1', { recording_session_id: 's', action: 'pause', last_seq: 0 }).then(({ kind }) => kind),
    transport.getView({ meetingId: 'm1' }).then(({ kind }) => kind),
    transport.act(review).then(({ error }) => error)
  ]
  // Each rejection becomes "threw" on its own, so one failure doesn't hide the other two outcomes.
  expect(await Promise.all(outcomes.map((outcome) => outcome.catch(() => 'threw')))).toEqual(expected)
})

it('sends one cursor, and keeps ids out of the path’s structure', async () => {
  // The answer doesn't matter here; 404 merely lets both operations finish without a body.
  const transport = answering(404)
  await transport.getView({ meetingId: 'm/1', sinceViewVersion: '3', sinceRevision: 2 })
  await transport.getView({ meetingId: 'm1', sinceRevision: 0 })
  await transport.act(review)
  expect(transport.fetch.mock.calls.map(([url]) => url.replace('/api/v1/live_insight_agents/meetings/', ''))).toEqual([
    'm%2F1/view?since_view_version=3',
    'm1/view?since_revision=0',
    'm%2F1/items/i%2F1/actions'
  ])
})

it('takes a view without the sync block and the agents that it cannot read', async () => {
  const view = aView(1, 'running', [anAgent('feed', [])])
  // A sync block that can't be read is dropped while the view is kept, and the empty agent is left
  // out beside the good one.
  const read = await answering(200, { ...view, sync: { view_version: 1 }, agents: [{}, ...view.agents] }).getView({ meetingId: 'm1' })
  expect(read).toEqual({ kind: 'view', view: { ...view, sync: undefined } })
})

it.each([{ protocol_version: 1 }, { meeting_id: 'm'.repeat(201) }, { interval_ms: 0 }, { view_version: '1'.repeat(31) }])(
  'takes no frame with %j',
  (flaw) => {
    const frame = { type: 'heartbeat', protocol_version: 2, meeting_id: 'm1', view_version: null, interval_ms: 1 }
    // The sound frame goes in as text and the flawed one as an object, which covers both forms.
    // That the first is accepted shows that the flaw alone causes the null.
    expect([parseRoomFrame(JSON.stringify(frame)), parseRoomFrame({ ...frame, ...flaw })]).toEqual([frame, null])
  }
)

it('opens no socket for a room that was left meanwhile, and calls a missing cookie an expired session', async () => {
  const openSocket = vi.fn()
  const handlers = { onFrame: vi.fn(), onClose: vi.fn() }
  const getSession = ({ fresh }: { fresh: boolean }) => (fresh ? Promise.reject(new Error('No cookie')) : Promise.resolve('cookie'))
  const connect = createRoomConnector({ baseUrl: '', getSession, openSocket })
  // Closed before the session promise settles, so the cookie arrives at a room already left.
  connect({ meetingId: 'm1', refreshSession: false, handlers }).close()
  connect({ meetingId: 'm1', refreshSession: true, handlers })
  // Exactly one call is expected: the failed session reports 4401, and the room that was closed on
  // purpose reports nothing.
  await vi.waitFor(() => expect(handlers.onClose.mock.calls).toEqual([[{ code: 4401 }]]))
  expect(openSocket).not.toHaveBeenCalled()
})
