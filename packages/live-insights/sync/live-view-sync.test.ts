/*
 * Runs the sync against a pretend backend and pretend rooms, with fake timers so that delays can
 * be checked to the millisecond. Each test starts a sync through started or live, changes what the
 * peer answers or says, lets time pass, and looks at the cursors of the reads, the view shown and
 * the published state. Reads are written down as "all", a version or "revision n", which tells a
 * full read from one that asks only for news. The last test puts two such syncs behind the shared
 * registry.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { aView } from '../test-support/views.ts'
import type { ViewReadResult, ViewRequest } from '../transport/agent-view-transport.ts'
import type { RoomConnector } from '../transport/room-connector.ts'
import type { AgentViewEnvelope } from '../view/agent-view.ts'
import { createLiveViewSync, type CaptureState, type LiveViewSyncOptions } from './live-view-sync.ts'
import { createSyncRegistry } from './sync-registry.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
/**
 * Even 0 ms is of use: it runs what is due now and lets pending promises settle.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** A sync whose backend answers with `answer`, and whose every chance falls on the longest delay. */
async function started(capture: CaptureState, first = aView(1), options: Partial<LiveViewSyncOptions> = {}) {
  // Every room that was asked for, in order, so tests can also speak through one that has been
  // given up.
  const rooms: (Parameters<RoomConnector>[0] & { isClosed?: boolean })[] = []
  let reads: string[] = []
  const peer = {
    rooms,
    // Tests replace this to change what later reads get; a promise makes the answer late or lets
    // it fail.
    answer: (): ViewReadResult | Promise<ViewReadResult> => ({ kind: 'view', view: first }),
    shown: undefined as AgentViewEnvelope | null | undefined,
    serve: (view: AgentViewEnvelope) => void (peer.answer = () => ({ kind: 'view', view })),
    /** The cursors of the reads since the last look. */
    takeReads: () => [reads, (reads = [])][0],
    // Speaks through the newest room. The given fields come last and override the defaults, such
    // as the meeting's id.
    say: (type: string, fields: object = {}) => {
      const frame = { type, protocol_version: 2, meeting_id: 'm1', view_version: null, event_id: 'e', occurred_at: 'now', ...fields }
      rooms.at(-1)!.handlers.onFrame(JSON.stringify(frame))
      return pass()
    },
    close: (code: number) => (rooms.at(-1)!.handlers.onClose({ code }), pass())
  }
  async function getView({ sinceViewVersion, sinceRevision }: ViewRequest) {
    // A version goes before a revision as cursor. With neither, the read is a full one.
    reads.push(sinceViewVersion ?? (sinceRevision === undefined ? 'all' : `revision ${sinceRevision}`))
    return await peer.answer()
  }
  const sync = createLiveViewSync({
    meetingId: 'm1',
    transport: { getView },
    connectRoom: (room) => {
      const index = rooms.push(room) - 1
      return { close: () => void (rooms[index]!.isClosed = true) }
    },
    applyView: (view) => void (peer.shown = view),
    random: () => 1,
    ...options
  })
  // Comes before the start, so the capture is merely noted and the start then acts on it.
  sync.setCapture(capture)
  sync.start()
  await pass()
  return { sync, peer }
}

async function live() {
  const { sync, peer } = await started('recording')
  await peer.say('ready')
  // One full read belongs to the start, the other to the room's "ready", which covers changes
  // between the two.
  expect(peer.takeReads()).toEqual(['all', 'all'])
  return { sync, peer }
}

it.each([
  ['completed', 0, 'idle'],
  ['running', 1, 'connecting']
])('reads a meeting that it does not record once, and follows it only while unsettled: %s', async (analysis, rooms, connection) => {
  const { sync, peer } = await started('none', aView(1, analysis))
  await pass(14_000)
  // Even the unsettled meeting needs just one read here: the answer that makes the sync follow
  // isn't asked for again.
  expect([peer.takeReads(), peer.rooms.length, sync.getState().connection]).toEqual([['all'], rooms, connection])
})

it('reads on word of a newer version only, once for a burst, and never goes back', async () => {
  const { sync, peer } = await live()
  // "001" is the version already shown, written differently. The heartbeat brings no news, and the
  // last frame is about another meeting.
  await peer.say('agent_view.changed', { view_version: '001' })
  await peer.say('heartbeat', { interval_ms: 15_000 })
  await peer.say('agent_view.changed', { view_version: '9', meeting_id: 'other' })
  expect(peer.takeReads()).toEqual([])

  peer.serve(aView(4))
  await Promise.all(['2', '3', '4'].map((view_version) => peer.say('agent_view.changed', { view_version })))
  // Three frames cost two reads: the first, since 1, already brings version 4, and one more asks
  // since 4 for what came meanwhile.
  expect(peer.takeReads()).toEqual(['1', '4'])
  peer.serve(aView(3))
  // A version of thirty digits is more than a number can hold exactly. It does cause a read, but
  // the older view 3 that comes back is not taken.
  await peer.say('agent_view.changed', { view_version: '9'.repeat(30) })
  expect([peer.shown?.revision, sync.getState().viewVersion]).toEqual([4, '4'])
})

it('polls while the room is lost and the page is seen, and reconnects ever more slowly until it is nudged', async () => {
  let isVisible = true
  const { sync, peer } = await started('recording', aView(1), { isVisible: () => isVisible })
  await pass(15_000 + 8000)
  // The room never said "ready", so it was closed and three polls followed within these 23
  // seconds.
  expect([peer.takeReads(), sync.getState().connection, peer.rooms[0]!.isClosed]).toEqual([['all', '1', '1', '1'], 'polling', true])
  isVisible = false
  // The same 4 seconds would have brought a poll on a visible page.
  await pass(4000)
  expect(peer.takeReads()).toEqual([])

  await peer.close(4401)
  // The next room comes after exactly 2 seconds, not a millisecond sooner.
  await pass(1999)
  expect(peer.rooms).toHaveLength(2)
  await pass(1)
  await peer.close(1006)
  // The nudge opens the fourth room at once instead of waiting out the delay. Only the room after
  // code 4401 is asked to refresh the session.
  sync.nudge('online')
  expect(peer.rooms.map(({ refreshSession }) => refreshSession)).toEqual([false, false, true, false])
  // A late close from the first room must not touch the current one, which goes on to be live
  // below.
  peer.rooms[0]!.handlers.onClose({ code: 4404 })
  isVisible = true
  await peer.say('ready')
  peer.takeReads()
  // While the room is live, no polls run.
  await pass(30_000)
  expect([peer.takeReads(), sync.getState()]).toMatchObject([[], { connection: 'live', reconnecting: false }])
})

// The patience is two and a half times the interval: 20,000 gives 50,000. The extreme values come
// out as if they were 1,000 and 300,000, so neither a tiny nor a huge interval is taken at its
// word.
it.each([
  [20_000, 50_000],
  [1, 2500],
  [2 ** 40, 750_000]
])('gives up a silent room with heartbeats every %d ms after %d ms', async (interval_ms, patienceMs) => {
  const { sync, peer } = await live()
  await peer.say('heartbeat', { interval_ms })
  await pass(patienceMs - 1)
  // For the longest case this means 750,000 / 72,000, rounded down to 10 reads; the other two are
  // over before the first.
  expect(sync.getState().connection).toBe('live')
  // It reconciles meanwhile.
  expect(peer.takeReads()).toHaveLength(Math.floor(patienceMs / 72_000))
  await pass(1)
  expect(sync.getState().connection).toBe('polling')
})

it('says that it reconnects from the third failed read to the next answer', async () => {
  const { sync, peer } = await live()
  peer.answer = () => Promise.reject(new Error('HTTP 500'))
  sync.nudge('visible')
  // With the longest delays the third failure falls on 3,000 ms. Until then the trouble isn't
  // shown, and the last view stays even after that.
  await pass(2999)
  expect(sync.getState().reconnecting).toBe(false)
  await pass(1)
  expect([sync.getState().reconnecting, peer.shown?.revision]).toEqual([true, 1])
  // An answer that there is no view still counts as an answer: it ends the reconnecting and takes
  // the view away.
  peer.answer = () => ({ kind: 'unavailable' })
  await pass(4000)
  expect([sync.getState(), peer.shown]).toMatchObject([{ reconnecting: false, status: 'unavailable' }, null])
  peer.serve(aView(2))
  await pass(30_000)
  // With no view left there is nothing to ask since, so the read is a full one again.
  expect([peer.takeReads()?.at(-1), sync.getState().status]).toEqual(['all', 'ready'])
})

// A settled analysis ends the hold at its minimum, an unsettled one only at its maximum. A paused
// capture doesn't follow a running analysis beyond that.
it.each([
  ['caught_up', 15_000],
  ['running', 60_000]
])('holds on after a pause, with an analysis that is %s for %d ms', async (analysis, holdMs) => {
  const { sync, peer } = await started('recording', aView(1), { connectRoom: null })
  peer.serve(aView(2, analysis))
  sync.setCapture('paused')
  await pass(holdMs - 1)
  expect(sync.getState().following).toBe(true)
  await pass(1)
  expect([sync.getState().following, vi.getTimerCount()]).toEqual([false, 0])
})

it('lets no read from before the stop settle the hold', async () => {
  const { sync, peer } = await live()
  // The answer takes 20 ms and the pause comes after 10, so this read says "caught_up" about a
  // time before the stop. Had it counted, the hold would have ended after 15 seconds.
  peer.answer = () => new Promise((resolve) => setTimeout(resolve, 20, { kind: 'view', view: aView(2, 'caught_up') }))
  sync.nudge('visible')
  await pass(10)
  peer.serve(aView(3))
  sync.setCapture('paused')
  await pass(20_000)
  expect(sync.getState().following).toBe(true)
})

// The sync stands at version 1. A patched item at version 2 leaves no gap, but at 3 something
// between is unknown. Without the patch, or without a version, it must read; version 1 is nothing
// new.
it.each([
  ['2', true, []],
  ['3', true, ['1']],
  ['2', false, ['1']],
  [null, false, ['1']],
  ['1', false, []]
])('after a review at version %s (patched: %s) reads since %j', async (viewVersion, isPatched, reads) => {
  const { sync, peer } = await live()
  sync.noteItemAction({ viewVersion, isPatched })
  expect(peer.takeReads()).toEqual(reads)
})

it('keeps trying the read after a review also when it follows no more, and then stops saying that it reconnects', async () => {
  const { sync, peer } = await started('none', aView(1, 'completed'))
  peer.answer = () => Promise.reject(new Error('Failed to fetch'))
  // Each review reads at once, so three failures come together without waiting for the retries.
  for (let review = 0; review < 3; review++) {
    sync.noteItemAction({ viewVersion: null, isPatched: false })
    await pass()
  }
  expect(sync.getState().reconnecting).toBe(true)
  peer.serve(aView(2, 'completed'))
  await pass(30_000)
  // The retry that succeeds leaves no timer behind, since a completed meeting isn't followed.
  expect([sync.getState().reconnecting, peer.shown?.revision, vi.getTimerCount()]).toEqual([false, 2, 0])
})

it('drops the answer of a read that a review has overtaken, and reads again', async () => {
  const { sync, peer } = await live()
  peer.serve(aView(5))
  sync.nudge('visible')
  // The read has taken version 5 as its answer by now, but the review moves the sync to version 2
  // before that arrives. The shown view remains at 1, as patching it is not the sync's work.
  sync.noteItemAction({ viewVersion: '2', isPatched: true })
  peer.answer = () => ({ kind: 'unchanged' })
  await pass()
  expect([peer.takeReads(), peer.shown?.revision]).toEqual([['1', '2'], 1])
})

it('follows a backend without versions by revision, and takes nothing for another account', async () => {
  let isCurrent = true
  const { peer } = await started('recording', { ...aView(7), sync: undefined }, { connectRoom: null, isCurrentAccount: () => isCurrent })
  // Without versions a lower revision isn't held to be older: 0 replaces 7.
  peer.serve({ ...aView(0), sync: undefined })
  await pass(8000)
  expect(peer.takeReads()).toEqual(['all', 'revision 7', 'revision 0'])
  isCurrent = false
  peer.serve(aView(9))
  await pass(4000)
  // The read was answered, but revision 9 belongs to a time when the account had changed, so it
  // isn't shown.
  expect(peer.shown?.revision).toBe(0)
})

it('is shared, lingers after its last lease, and is replaced once its access is revoked', async () => {
  const registry = createSyncRegistry()
  const [first, second] = [await live(), await live()]
  const dispose = vi.fn()
  const acquire = ({ sync }: typeof first) => registry.acquire({ key: 'm1', create: () => ({ sync, dispose }) })
  const leases = [acquire(first), acquire(second)]
  // Releases each lease twice, and the second time must not count.
  for (const lease of [...leases, ...leases]) lease.release()
  await pass(29_000)
  // Taken after 29 seconds, the lease gets the sync that still lingers, and 31 seconds after the
  // release nothing has been disposed of.
  const revived = acquire(second)
  await pass(2000)
  expect([revived.sync, dispose.mock.calls.length]).toEqual([first.sync, 0])

  await first.peer.say('access_revoked')
  first.sync.nudge('online')
  expect([first.peer.shown, first.sync.getState().status, first.peer.takeReads()]).toEqual([null, 'revoked', []])
  const fresh = acquire(second)
  // A lease on the replaced sync can still be given back without harm to the new one under the
  // same key.
  revived.release()
  fresh.release()
  expect(fresh.sync).toBe(second.sync)
  await pass(30_000)
  expect([registry.size, dispose.mock.calls.length, vi.getTimerCount()]).toEqual([0, 2, 0])
})
