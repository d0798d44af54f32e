/*
 * Turns what a meeting's room says, and the timers around it, into read requests to the
 * ViewReader; no view content passes through here. Following starts by opening a room, or by
 * polling when there is no connector. A "ready" frame makes the room live, ends the polling and
 * asks for a full read. A lost room goes through #roomLost, which reads once, polls, and sets a
 * reconnect with growing delays. The room state, the failure flag and the generation number tie
 * these paths together, and the timer slots keep at most one of each wait pending.
 */
import { ROOM_CLOSE_CODES, type RoomConnection, type RoomConnector } from '../transport/room-connector.ts'
import { parseRoomFrame } from '../transport/room-frame.ts'
import type { LiveViewSyncPolicy } from './sync-policy.ts'
import { FOLLOW_TIMERS, type SyncTimers } from './sync-timers.ts'
import type { ViewReader } from './view-reader.ts'

/** Outside these bounds the watchdog would bark at once, since a timer that is too long overflows, and the room be opened for ever. */
const HEARTBEAT_BOUNDS_MS = { min: 1000, max: 300_000 }

export type Connection = 'idle' | 'connecting' | 'live' | 'polling'

/**
 * Some of these functions, such as publish and isVisible, are taken out of the owner and called
 * bare, so they must not depend on `this`.
 */
interface FollowerOwner {
  meetingId: string
  connectRoom: RoomConnector | null
  policy: LiveViewSyncPolicy
  timers: SyncTimers
  reader: ViewReader
  isVisible(): boolean
  publish(): void
  revoke(): void
}

/** Asks for a read whenever the view may have changed: on word from the meeting's room, and by polling while there is no room. */
export class RoomFollower {
  following = false
  readonly #owner: FollowerOwner
  #room: RoomConnection | null = null
  /** Rises with every opening and closing, so that a former room is no longer heard. */
  #roomGeneration = 0
  #roomState: 'closed' | 'connecting' | 'ready' = 'closed'
  #roomFailed = false
  #reconnectAttempt = 0
  #refreshSession = false
  #heartbeatMs: number

  constructor(owner: FollowerOwner) {
    this.#owner = owner
    this.#heartbeatMs = owner.policy.heartbeatMs
  }

  get connection(): Connection {
    if (!this.following) return 'idle'
    if (this.#roomState === 'ready') return 'live'
    // After a failure this stays "polling" through every new attempt until a "ready" frame
    // arrives, and the poll timer relies on that to keep running.
    return this.#roomFailed || !this.#owner.connectRoom ? 'polling' : 'connecting'
  }

  startFollowing(): void {
    this.following = true
    this.#roomFailed = false
    this.#reconnectAttempt = 0
    if (this.#owner.connectRoom) this.#openRoom()
    else this.#schedulePoll()
  }

  stopFollowing(): void {
    this.following = false
    this.#closeRoom()
    this.#owner.timers.cancel(...FOLLOW_TIMERS)
  }

  /** A reconnect that is waiting for its time is made now. */
  hurry(): void {
    if (this.#roomState !== 'closed') return
    this.#reconnectAttempt = 0
    this.#openRoom()
  }

  /** An announcement can get lost, so a live room is not trusted for longer than a minute or so. */
  scheduleReconcile(): void {
    const { timers, policy, reader } = this.#owner
    // Fires once, after 48 to 72 seconds with the default policy; another round needs another
    // call.
    if (this.#roomState === 'ready') timers.set('reconcile', timers.jittered(policy.reconcileMs), () => reader.requestRead())
  }

  #schedulePoll(): void {
    const { timers, policy, reader, isVisible } = this.#owner
    if (timers.has('poll')) return
    timers.set('poll', policy.fallbackPollMs, () => {
      if (this.connection !== 'polling') return
      if (isVisible()) reader.requestRead()
      // The slot is freed before this callback runs, so the check for a waiting poll doesn't block
      // the next one.
      this.#schedulePoll()
    })
  }

  #openRoom(): void {
    const { meetingId, connectRoom, timers, policy } = this.#owner
    if (!connectRoom || !this.following || this.#roomState !== 'closed') return
    timers.cancel('reconnect')
    const generation = ++this.#roomGeneration
    const isCurrent = () => generation === this.#roomGeneration
    const refreshSession = this.#refreshSession
    // The wish for a fresh session is used up by one opening; only another "session expired" close
    // brings it back.
    this.#refreshSession = false
    this.#roomState = 'connecting'
    timers.set('connectTimeout', policy.connectTimeoutMs, () => this.#roomLost())
    try {
      const room = connectRoom({
        meetingId,
        refreshSession,
        handlers: {
          onFrame: (message) => isCurrent() && this.#onFrame(message),
          onClose: ({ code }) => isCurrent() && this.#onRoomClosed(code)
        }
      })
      // A handler may run before connectRoom returns and end this opening; the room is then closed
      // here, since #closeRoom had nothing to close yet.
      if (isCurrent()) this.#room = room
      else room.close()
    } catch {
      this.#roomLost()
    }
  }

  #closeRoom(): void {
    const room = this.#room
    // Raised before the room is closed, so that a close event set off by that very call is
    // ignored.
    this.#roomGeneration++
    this.#room = null
    this.#roomState = 'closed'
    this.#owner.timers.cancel('connectTimeout', 'watchdog', 'reconcile')
    room?.close()
  }

  #roomLost(): void {
    const { timers, reader, publish } = this.#owner
    // Must come first: #openRoom does nothing unless the state is "closed", so the reconnect below
    // would come to nothing.
    this.#closeRoom()
    this.#roomFailed = true
    if (!this.following) return
    reader.requestRead()
    this.#schedulePoll()
    // With the default policy the first wait is 500 to 1000 ms, and from the sixth failure on it
    // is 15 to 30 seconds.
    timers.set('reconnect', timers.backoff(this.#reconnectAttempt++), () => this.#openRoom())
    publish()
  }

  #onRoomClosed(code: number): void {
    if (code === ROOM_CLOSE_CODES.forbidden || code === ROOM_CLOSE_CODES.noAccess) return this.#owner.revoke()
    if (code === ROOM_CLOSE_CODES.sessionExpired) this.#refreshSession = true
    this.#roomLost()
  }

  #onFrame(message: unknown): void {
    const { meetingId, timers, policy, reader, publish, revoke } = this.#owner
    const frame = parseRoomFrame(message)
    // An unreadable message gives null and is dropped here too, so it does not put off the
    // watchdog.
    if (frame?.meeting_id !== meetingId) return
    if (frame.type === 'access_revoked') return revoke()
    if (frame.type === 'heartbeat') {
      this.#heartbeatMs = Math.min(Math.max(frame.interval_ms, HEARTBEAT_BOUNDS_MS.min), HEARTBEAT_BOUNDS_MS.max)
    }
    // Each accepted frame restarts the wait, already with the interval it brought. The default 15
    // seconds and 2 missed beats give 37.5 seconds.
    timers.set('watchdog', this.#heartbeatMs * (policy.missedHeartbeats + 0.5), () => this.#roomLost())
    if (frame.type === 'ready') this.#onReady()
    else reader.readIfNewer(frame.view_version)
    publish()
  }

  #onReady(): void {
    this.#roomState = 'ready'
    this.#roomFailed = false
    this.#reconnectAttempt = 0
    // A connect timeout left running would later tear down the live room.
    this.#owner.timers.cancel('connectTimeout', 'poll')
    // Asked without a cursor, because changes may have gone unannounced while no room was open.
    this.#owner.reader.requestRead({ unconditional: true })
    this.scheduleReconcile()
  }
}
