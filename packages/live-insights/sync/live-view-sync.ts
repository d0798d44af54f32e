/*
 * Decides when a meeting's view is read and how long it is followed. The reader does the reads and
 * the follower looks after the room and the polling; both share one set of timers and report back
 * here. Changes of capture, nudges, reviews and finished reads run through updateFollowing or
 * straight to the reader, and publish then tells the listeners. The phase goes from created to
 * running to ended and never back, so a stopped sync can't be started again. While recording
 * stops, a hold keeps the following alive for the last results.
 */
import type { AgentViewTransport } from '../transport/agent-view-transport.ts'
import type { RoomConnector } from '../transport/room-connector.ts'
import type { AgentViewEnvelope } from '../view/agent-view.ts'
import type { ViewVersion } from '../view/view-version.ts'
import { RoomFollower, type Connection } from './room-follower.ts'
import { DEFAULT_LIVE_VIEW_SYNC_POLICY, type LiveViewSyncPolicy } from './sync-policy.ts'
import { SyncTimers, SYSTEM_CLOCK, type Clock } from './sync-timers.ts'
import { ViewReader, type ItemActionNote, type ReadReport } from './view-reader.ts'

/** What this device does with the meeting. */
export type CaptureState = 'recording' | 'paused' | 'none'

export interface LiveViewSyncState {
  status: 'loading' | 'ready' | 'unavailable' | 'revoked'
  connection: Connection
  /** Reads keep failing. Trouble with the room alone is no reason to tell the user. */
  reconnecting: boolean
  following: boolean
  /**
   * Null before the first view, and also for a view that has no version.
   */
  viewVersion: ViewVersion | null
}

export interface LiveViewSyncOptions {
  meetingId: string
  transport: Pick<AgentViewTransport, 'getView'>
  connectRoom: RoomConnector | null
  /** Takes every accepted view, and null when none is to be shown. */
  applyView(view: AgentViewEnvelope | null): void
  clock?: Clock
  random?: () => number
  isVisible?: () => boolean
  isCurrentAccount?: () => boolean
  policy?: Partial<LiveViewSyncPolicy>
}

export type LiveViewSync = ReturnType<typeof createLiveViewSync>

/** Keeps a meeting's view current while it records, for a hold after that, and while its analysis runs. Otherwise it reads once and rests. */
export function createLiveViewSync(options: LiveViewSyncOptions) {
  const { clock = SYSTEM_CLOCK, random = Math.random, isVisible = documentIsVisible, isCurrentAccount = () => true } = options
  const policy = { ...DEFAULT_LIVE_VIEW_SYNC_POLICY, ...options.policy }
  const timers = new SyncTimers(clock, random, policy)
  // The follower needs the reader and is made after it, so the reader gets a function that looks
  // the follower up later. Calling it during construction would fail.
  const reader = new ViewReader({ ...options, policy, timers, isCurrentAccount, isFollowing: (): boolean => follower.following, onRead })
  const follower = new RoomFollower({ ...options, policy, timers, reader, isVisible, publish, revoke })
  const listeners = new Set<() => void>()
  let phase: 'created' | 'running' | 'ended' = 'created'
  let revoked = false
  let capture: CaptureState = 'none'
  let hold: { startedAt: number; settled: boolean } | null = null
  let state = computeState()

  function start(): void {
    if (phase !== 'created') return
    phase = 'running'
    updateFollowing()
    // When following, updateFollowing has already asked for the first read.
    if (!follower.following) reader.requestRead({ unconditional: true })
    publish()
  }

  /** The last view stays. */
  function stop(): void {
    end()
    publish()
  }

  function setCapture(next: CaptureState): void {
    if (next === capture) return
    const previous = capture
    capture = next
    if (phase !== 'running') return
    // The hold must be set or ended before updateFollowing looks at it; otherwise the following
    // would stop at the pause and have to start anew.
    if (previous === 'recording') startHold()
    if (next === 'recording') endHold()
    // Going back to recording during a hold asks for a full read even though the following never
    // stopped.
    updateFollowing({ resubscribe: next === 'recording' })
    publish()
  }

  /** There is reason to look now. */
  function nudge(_reason: 'online' | 'visible' | 'capture'): void {
    if (phase !== 'running') return
    // A finished view that isn't followed is left alone. Before the first view there is nothing
    // finished, so it reads.
    if (follower.following || !reader.applied?.finished) reader.requestRead()
    follower.hurry()
    publish()
  }

  function noteItemAction(note: ItemActionNote): void {
    if (phase !== 'running') return
    reader.noteItemAction(note)
    publish()
  }

  function subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }

  function onRead({ outcome, startedAt }: ReadReport): void {
    // A read that began before the recording stopped knows nothing of its last sentences.
    if (hold && outcome === 'current' && reader.applied?.settled && startedAt >= hold.startedAt) hold.settled = true
    if (outcome !== 'unanswered') follower.scheduleReconcile()
    updateFollowing({ afterRead: outcome !== 'unanswered' })
    publish()
  }

  function wantsToFollow(): boolean {
    if (phase !== 'running') return false
    if (capture === 'recording' || hold) return true
    // Compares with false because without a view the value is undefined, which is no reason to
    // follow.
    return capture === 'none' && reader.applied?.settled === false
  }

  function updateFollowing({ afterRead = false, resubscribe = false } = {}): void {
    // A hold that settles early lasts until its minimum. One that settles later ends with the read
    // that settled it.
    if (hold?.settled && timers.now() - hold.startedAt >= policy.holdMinMs) endHold()
    if (!wantsToFollow()) return follower.stopFollowing()
    // One already following reads only on resubscribing. One about to follow reads too, unless an
    // answered read has just led here, which would only be repeated.
    if (follower.following ? resubscribe : !afterRead) reader.requestRead({ unconditional: true })
    if (!follower.following) follower.startFollowing()
  }

  function startHold(): void {
    hold = { startedAt: timers.now(), settled: false }
    reader.requestRead()
    // At the minimum a settled hold ends; otherwise a fresh read may settle it. At the maximum it
    // ends in either case, with one last full read.
    timers.set('holdMin', policy.holdMinMs, () => {
      if (hold?.settled) endHold()
      else reader.requestRead()
      updateFollowing()
      publish()
    })
    timers.set('holdMax', policy.holdMaxMs, () => {
      endHold()
      reader.requestRead({ unconditional: true })
      updateFollowing()
      publish()
    })
  }

  function endHold(): void {
    hold = null
    timers.cancel('holdMin', 'holdMax')
  }

  function revoke(): void {
    // Set before the state is published, so that listeners see "revoked", which outranks the other
    // statuses.
    revoked = true
    end()
    reader.clear()
    publish()
  }

  function end(): void {
    // Comes first, so that nothing called from here on finds reason to follow again.
    phase = 'ended'
    hold = null
    follower.stopFollowing()
    timers.cancelAll()
    reader.stop()
  }

  function computeState(): LiveViewSyncState {
    const { applied, unavailable, failures } = reader
    return {
      status: revoked ? 'revoked' : unavailable ? 'unavailable' : applied ? 'ready' : 'loading',
      connection: follower.connection,
      reconnecting: failures >= policy.failuresBeforeReconnecting,
      following: follower.following,
      viewVersion: applied?.version?.toString() ?? null
    }
  }

  function publish(): void {
    const next = computeState()
    // Listeners hear only of real changes, and getState returns the same object until then.
    if (JSON.stringify(next) === JSON.stringify(state)) return
    state = next
    // Goes through a copy, so a listener may subscribe or unsubscribe others without disturbing
    // this round.
    for (const listener of Array.from(listeners)) listener()
  }

  return { getState: (): LiveViewSyncState => state, subscribe, start, stop, setCapture, nudge, noteItemAction, isFinished: () => revoked }
}

function documentIsVisible(): boolean {
  // Where there is no document, the page counts as visible.
  return globalThis.document?.visibilityState !== 'hidden'
}
