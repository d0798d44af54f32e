/*
 * Turns changes in a recording into capture requests and sees to their delivery. Each request goes
 * to a lane of its meeting and session, which calls the sender and hands the outcome back; a
 * heartbeat refused with 409 stops the beating and is told to the listeners. All state lives in
 * the closure of one reporter. A sender must be configured before anything is queued, and a
 * session must be noted or paused before its meeting can be finished.
 */
import type { CaptureResult, LiveInsightCaptureRequest } from '#packages/live-insights/index.ts'
import { CaptureLane } from './capture-lane.ts'

/**
 * Also the least time between a 409 refusal and the next heartbeat for the same session.
 */
const HEARTBEAT_INTERVAL_MS = 30_000

export interface CaptureSession {
  meetingId: string
  sessionId: string
}

export type CaptureSender = (meetingId: string, request: LiveInsightCaptureRequest) => Promise<CaptureResult>

/** Tells the backend's agents whether a session is still being captured, is paused or is finished. Without a sender it tells nothing. */
export function createLiveInsightAgentCapture({ lastSeq }: { lastSeq: (sessionId: string) => number }) {
  // Holds a lane from its first request until it reports an outcome or a new sender is configured.
  const lanes = new Map<string, CaptureLane>()
  // Outlives the capture itself, because a finish names only the meeting and may come after the
  // heartbeats have stopped.
  const lastSessionByMeeting = new Map<string, string>()
  // Kept by session, so a meeting that gets a new session counts as unfinished again.
  const finishedSessions = new Set<string>()
  const finishListeners = new Set<(meetingId: string) => void>()
  const sessionEndedListeners = new Set<(session: CaptureSession) => void>()
  let sender: CaptureSender | null = null
  let capturing: CaptureSession | null = null
  /** The session that the backend has last called ended. Its recording runs on for a moment, and must not ask in a loop. */
  let refused: { session: CaptureSession; at: number } | undefined
  let heartbeatTimer: ReturnType<typeof setTimeout> | undefined

  /** Drops what is pending and goes on with this sender. */
  function configure(next: CaptureSender | null): void {
    // A lane keeps the sender it was made with, so the old lanes must go before the new sender is
    // used.
    for (const lane of lanes.values()) lane.drop()
    lanes.clear()
    sender = next
    // Tells the new sender at once of a capture that is already running, unless that session is
    // resting after a refusal.
    beat()
  }

  function noteSession(meetingId: string, sessionId: string): void {
    lastSessionByMeeting.set(meetingId, sessionId)
  }

  /** Starts or stops the heartbeats. */
  function setCapturing(session: CaptureSession | null): void {
    // Compared by value, since callers may pass a new object each time. Without this, each call
    // would restart the interval and send another heartbeat.
    if (isSameSession(session, capturing)) return
    capturing = session
    beat()
  }

  function pause(session: CaptureSession): void {
    // Lets a finish find this session even if nobody noted it before.
    noteSession(session.meetingId, session.sessionId)
    queue(session, 'pause')
  }

  /** Finishes the meeting's last session. */
  function finish({ meetingId }: { meetingId: string }): void {
    const sessionId = lastSessionByMeeting.get(meetingId)
    // Without a sender the session is not marked as finished either, so a later finish can still
    // go out.
    if (sessionId === undefined || !sender) return
    queue({ meetingId, sessionId }, 'finish')
    // Marked when the finish is queued, not when it is delivered: it stays marked even if the call
    // fails.
    finishedSessions.add(sessionId)
    tellAll(finishListeners, meetingId, '[LiveInsights] Finish listener failed')
  }

  function hasFinished(meetingId: string): boolean {
    const sessionId = lastSessionByMeeting.get(meetingId)
    return sessionId !== undefined && finishedSessions.has(sessionId)
  }

  function onFinish(listener: (meetingId: string) => void): () => void {
    finishListeners.add(listener)
    return () => finishListeners.delete(listener)
  }

  /** The backend has ended the session that is being captured. */
  function onSessionEnded(listener: (session: CaptureSession) => void): () => void {
    sessionEndedListeners.add(listener)
    return () => sessionEndedListeners.delete(listener)
  }

  /** Forgets everything but the listeners. */
  function clear(): void {
    // Must come before configure, whose beat would otherwise start the heartbeats again. With no
    // session, that beat only clears the timer.
    capturing = null
    lastSessionByMeeting.clear()
    finishedSessions.clear()
    configure(null)
  }

  // Sends a heartbeat and sets the timer for the next one. It clears the old timer first, so there
  // is one chain of beats however often it is called.
  function beat(): void {
    clearTimeout(heartbeatTimer)
    const session = capturing
    if (!session) return
    // A session refused at 30,000 ms and asked for again at once rests until 60,000. When the
    // timer fires then, the rest is 0 and the heartbeat goes out. Another session has no rest.
    const restMs = refused && isSameSession(session, refused.session) ? refused.at + HEARTBEAT_INTERVAL_MS - Date.now() : 0
    heartbeatTimer = setTimeout(beat, restMs > 0 ? restMs : HEARTBEAT_INTERVAL_MS)
    if (restMs <= 0) queue(session, 'heartbeat')
  }

  function queue(session: CaptureSession, action: LiveInsightCaptureRequest['action']): void {
    const send = sender
    if (!send) return
    const { meetingId, sessionId } = session
    // The NUL character keeps the two ids apart: without it, "a" with "bc" and "ab" with "c" would
    // share a lane.
    const key = `${meetingId}\0${sessionId}`
    const lane =
      lanes.get(key) ??
      new CaptureLane(
        (request) => send(meetingId, request),
        (request, result, attempts) => {
          // Removed before the outcome is handled, so that a listener that queues something for
          // this session gets a new lane and not the one that is done.
          lanes.delete(key)
          done(session, request.action, result, attempts)
        }
      )
    lanes.set(key, lane)
    // The number is read when the request is queued, so it covers the finals numbered up to then.
    lane.queue({ recording_session_id: sessionId, action, last_seq: lastSeq(sessionId) })
  }

  function done(session: CaptureSession, action: LiveInsightCaptureRequest['action'], result: CaptureResult, attempts: number): void {
    if (result.kind === 'accepted' || result.kind === 'unsupported') return
    const status = result.kind === 'refused' ? result.status : undefined
    // A lost heartbeat goes without a warning, as the next one follows while the capture runs. A
    // lost pause or finish has no such successor.
    if (action !== 'heartbeat') {
      console.warn('[LiveInsights] Capture call not delivered', {
        meetingId: session.meetingId,
        action,
        attempts,
        outcome: result.kind,
        status
      })
    } else if (status === 409 && isSameSession(session, capturing)) {
      // Set before the listeners are told: one of them may start the same session again at once,
      // and beat must then find the refusal. The check above leaves out a late answer for a
      // session that is no longer captured.
      refused = { session, at: Date.now() }
      setCapturing(null)
      tellAll(sessionEndedListeners, session, '[LiveInsights] Session-ended listener failed')
    }
  }

  return { configure, noteSession, setCapturing, pause, finish, hasFinished, onFinish, onSessionEnded, clear }
}

/**
 * Two nulls count as the same, and null differs from a session.
 */
function isSameSession(a: CaptureSession | null, b: CaptureSession | null): boolean {
  return a?.meetingId === b?.meetingId && a?.sessionId === b?.sessionId
}

function tellAll<News>(listeners: ReadonlySet<(news: News) => void>, news: News, complaint: string): void {
  // Goes through a copy, so a listener that adds or removes one does not change this round. One
  // that throws does not keep the news from the rest.
  for (const listener of Array.from(listeners)) {
    try {
      listener(news)
    } catch (error) {
      console.warn(complaint, error)
    }
  }
}
