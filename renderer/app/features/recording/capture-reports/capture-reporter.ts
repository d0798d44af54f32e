/*
 * Keeps a backend informed about capture sessions through heartbeats, pauses and finishes. Each
 * report goes through #queue into a CaptureLane for its session, which sends and retries it, and
 * the final result comes back to #done. The heartbeat timer follows #capturing and renews itself
 * in #beat. A 409 to a heartbeat stops the capture here and tells the session-ended listeners. A
 * sender must be configured before reports can go out, and a session must be noted or paused
 * before finish can find it.
 */
import { CaptureLane, type CaptureResult, type LiveInsightCaptureRequest } from './capture-lane.ts'

const HEARTBEAT_INTERVAL_MS = 30_000

export interface CaptureSession {
  meetingId: string
  sessionId: string
}

export type CaptureSender = (meetingId: string, request: LiveInsightCaptureRequest) => Promise<CaptureResult>

/** Tells the backend's agents whether a session is still being captured, is paused or is finished. Without a sender it tells nothing. */
export class CaptureReporter {
  readonly #lastSeq: (sessionId: string) => number
  /**
   * Holds only lanes with something pending: a lane is removed when its last report is done, or
   * when the sender changes.
   */
  readonly #lanes = new Map<string, CaptureLane>()
  readonly #lastSessionByMeeting = new Map<string, string>()
  readonly #finishedSessions = new Set<string>()
  readonly #finishListeners = new Set<(meetingId: string) => void>()
  readonly #sessionEndedListeners = new Set<(session: CaptureSession) => void>()
  #sender: CaptureSender | null = null
  #capturing: CaptureSession | null = null
  /** The session that the backend has last called ended. Its recording runs on for a moment, and must not ask in a loop. */
  #refused: { session: CaptureSession; at: number } | undefined
  #heartbeatTimer: ReturnType<typeof setTimeout> | undefined

  constructor(lastSeq: (sessionId: string) => number) {
    this.#lastSeq = lastSeq
  }

  /** Drops what is pending and goes on with this sender. */
  configure(sender: CaptureSender | null): void {
    // Lanes keep the sender they were made with, so they are dropped and made anew. A dropped lane
    // ignores late answers and so cannot remove its successor from the map.
    for (const lane of this.#lanes.values()) lane.drop()
    this.#lanes.clear()
    this.#sender = sender
    this.#beat()
  }

  noteSession(meetingId: string, sessionId: string): void {
    this.#lastSessionByMeeting.set(meetingId, sessionId)
  }

  /** Starts or stops the heartbeats. */
  setCapturing(session: CaptureSession | null): void {
    // Setting the same session again must not send an additional heartbeat or restart the timer.
    if (isSameSession(session, this.#capturing)) return
    this.#capturing = session
    this.#beat()
  }

  pause(session: CaptureSession): void {
    // Noted so that a later finish, which gets only the meeting, finds this session. The heartbeat
    // timer is left alone; setCapturing(null) stops it.
    this.noteSession(session.meetingId, session.sessionId)
    this.#queue(session, 'pause')
  }

  /** Finishes the meeting's last session. */
  finish({ meetingId }: { meetingId: string }): void {
    const sessionId = this.#lastSessionByMeeting.get(meetingId)
    if (sessionId === undefined || !this.#sender) return
    this.#queue({ meetingId, sessionId }, 'finish')
    // Finished means that the report was queued, not that it was delivered. Without a sender this
    // is not reached, so hasFinished stays false.
    this.#finishedSessions.add(sessionId)
    tellAll(this.#finishListeners, meetingId, '[LiveInsights] Finish listener failed')
  }

  hasFinished(meetingId: string): boolean {
    const sessionId = this.#lastSessionByMeeting.get(meetingId)
    // Turns false again once a newer session is noted for the meeting.
    return sessionId !== undefined && this.#finishedSessions.has(sessionId)
  }

  onFinish(listener: (meetingId: string) => void): () => void {
    this.#finishListeners.add(listener)
    return () => this.#finishListeners.delete(listener)
  }

  /** The backend has ended the session that is being captured. */
  onSessionEnded(listener: (session: CaptureSession) => void): () => void {
    this.#sessionEndedListeners.add(listener)
    return () => this.#sessionEndedListeners.delete(listener)
  }

  /** Forgets everything but the listeners. */
  clear(): void {
    this.#capturing = null
    this.#lastSessionByMeeting.clear()
    this.#finishedSessions.clear()
    this.configure(null)
  }

  #beat(): void {
    clearTimeout(this.#heartbeatTimer)
    const session = this.#capturing
    if (!session) return
    // If the session was refused 10 seconds ago, 20,000 ms of rest remain: no heartbeat goes out
    // now, and the timer is set for that rest. Any other session has no rest and sends at once.
    const restMs = this.#refused && isSameSession(session, this.#refused.session) ? this.#refused.at + HEARTBEAT_INTERVAL_MS - Date.now() : 0
    this.#heartbeatTimer = setTimeout(() => this.#beat(), restMs > 0 ? restMs : HEARTBEAT_INTERVAL_MS)
    if (restMs <= 0) this.#queue(session, 'heartbeat')
  }

  #queue(session: CaptureSession, action: LiveInsightCaptureRequest['action']): void {
    const sender = this.#sender
    if (!sender) return
    const { meetingId, sessionId } = session
    // The null character keeps pairs apart that would otherwise join to the same text, such as 'a'
    // with 'bc' and 'ab' with 'c'.
    const key = `${meetingId}\0${sessionId}`
    const lane =
      this.#lanes.get(key) ??
      new CaptureLane(
        (request) => sender(meetingId, request),
        (request, result, attempts) => {
          // Removed before #done runs, so a listener that queues a new report for this session
          // gets a new lane.
          this.#lanes.delete(key)
          this.#done(session, request.action, result, attempts)
        }
      )
    this.#lanes.set(key, lane)
    // The sequence number is read when the report is queued; a retry sends the same request with
    // the same number.
    lane.queue({ recording_session_id: sessionId, action, last_seq: this.#lastSeq(sessionId) })
  }

  #done(session: CaptureSession, action: LiveInsightCaptureRequest['action'], result: CaptureResult, attempts: number): void {
    if (result.kind === 'accepted' || result.kind === 'unsupported') return
    const status = result.kind === 'refused' ? result.status : undefined
    if (action !== 'heartbeat') {
      // Only a lost pause or finish is worth a warning, as a lost heartbeat is followed by the
      // next one.
      console.warn('[LiveInsights] Capture call not delivered', { meetingId: session.meetingId, action, attempts, outcome: result.kind, status })
    } else if (status === 409 && isSameSession(session, this.#capturing)) {
      // Recorded before the listeners hear of it: one that sets the same session capturing again
      // then runs into the rest period in #beat.
      this.#refused = { session, at: Date.now() }
      this.setCapturing(null)
      tellAll(this.#sessionEndedListeners, session, '[LiveInsights] Session-ended listener failed')
    }
  }
}

function isSameSession(a: CaptureSession | null, b: CaptureSession | null): boolean {
  // Two nulls count as the same, so stopping twice does nothing.
  return a?.meetingId === b?.meetingId && a?.sessionId === b?.sessionId
}

function tellAll<News>(listeners: ReadonlySet<(news: News) => void>, news: News, complaint: string): void {
  // Goes over a copy, so listeners added or removed meanwhile do not change this round; one that
  // throws does not keep the news from the others.
  for (const listener of Array.from(listeners)) {
    try {
      listener(news)
    } catch (error) {
      console.warn(complaint, error)
    }
  }
}
