/*
 * Watches a running capture from the main process and puts changes in power, displays, frame flow
 * and source listing into the log. Both exported monitors attach listeners or timers and push the
 * undo of each onto `capture.cleanups`, which `stopCapture` runs. What must outlast a single check
 * lives on the capture, such as the stall mark that a resume clears, or in the closure of its
 * monitor. `sourceId` is read anew at each poll, since a resume may have put another source in its
 * place.
 */
import type { Display } from '#native/shell/display.ts'
import { power } from '#native/shell/power.ts'
import { screens } from '#native/shell/screens.ts'
import { log } from '../media-state.ts'
import { enumerateSources, sourceIsMonitored, sourceKind } from '../sources/source-list.ts'
import { captureState, type ActiveCapture } from './active-capture.ts'

// What may spoil a video without its page knowing goes into the log. Nothing here stops a capture.

const STALL_MS = 5000
const STALL_CHECK_MS = 1000
const METRICS_LINE_EVERY_MS = 1000
const SOURCE_POLL_INTERVAL_MS = 1000
const POWER_EVENTS = ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const

type Impact =
  | (typeof POWER_EVENTS)[number]
  | 'capture-stopping'
  | `display-${'added' | 'removed' | 'metrics-changed'}`
  | `video-frames-${'stalled' | 'resumed'}`
  | `source-${'missing' | 'returned' | 'enumeration-failed' | 'enumeration-recovered'}`
  | `renderer-${'unavailable' | 'resumed'}`

/** With `since`, the line says how long it has lasted. */
export function recordCaptureImpact({ identity, sourceId }: ActiveCapture, event: Impact, since?: number): void {
  const { sessionId, recordingId } = identity
  const monotonicMs = performance.now()
  // `since` is a reading of `performance.now`, not of `Date.now`: 12000 against a present 17250.4
  // gives `durationMs` 5250.
  const duration = since === undefined ? {} : { durationMs: Math.max(0, Math.round(monotonicMs - since)) }
  log
    .child({ event, sessionId, recordingId, sourceKind: sourceKind(sourceId), monotonicMs, ...duration })
    .info('MeetingMediaPoc recording impact')
}

export function monitorCaptureEnvironment(capture: ActiveCapture): void {
  for (const event of POWER_EVENTS) {
    const listener = (): void => recordCaptureImpact(capture, event)
    power.on(event, listener)
    capture.cleanups.push(() => power.off(event, listener))
  }
  watchDisplays(capture)
  repeat(capture, STALL_CHECK_MS, () => {
    // Before the first frame the default makes the difference -Infinity, so a capture that has yet
    // to deliver one never counts as stalled.
    const { suspended, lastVideoFrameAt = Infinity, videoFramesStalledAt } = capture
    if (suspended || videoFramesStalledAt !== undefined || performance.now() - lastVideoFrameAt < STALL_MS) return
    // The stall is dated from the last frame, not from its discovery: a frame at 20000 and a check
    // at 25300 log 5300 ms. The mark also keeps the following checks silent until it is cleared.
    capture.videoFramesStalledAt = lastVideoFrameAt
    recordCaptureImpact(capture, 'video-frames-stalled', lastVideoFrameAt)
  })
}

/** Notes when the captured source goes and comes back. The listings also keep one that has gone from being resumed. */
export function monitorCaptureSource(capture: ActiveCapture): void {
  const sourceLog = () => log.child({ sessionId: capture.identity.sessionId, sourceKind: sourceKind(capture.sourceId) })
  let failingSince: number | undefined
  let missingSince: number | undefined
  let isPolling = false

  // Only the first of several failures in a row is logged. `missingSince` stays as it is, because
  // a failed listing says nothing about the source.
  const noteFailure = (): void => {
    if (failingSince === undefined) recordCaptureImpact(capture, 'source-enumeration-failed')
    failingSince ??= performance.now()
  }
  const noteListing = (isListed: boolean): void => {
    if (failingSince !== undefined) recordCaptureImpact(capture, 'source-enumeration-recovered', failingSince)
    failingSince = undefined
    if (isListed && missingSince !== undefined) {
      recordCaptureImpact(capture, 'source-returned', missingSince)
      sourceLog()
        .child({ missingMs: Math.round(performance.now() - missingSince) })
        .info('MeetingMediaPoc capture source reappeared')
      missingSince = undefined
    } else if (!isListed && missingSince === undefined) {
      missingSince = performance.now()
      recordCaptureImpact(capture, 'source-missing')
      sourceLog().info('MeetingMediaPoc capture source missing from listing')
    }
  }
  const poll = async (): Promise<void> => {
    const kind = sourceKind(capture.sourceId)
    if (!kind || !sourceIsMonitored(capture.sourceId)) return
    isPolling = true
    // A failure becomes undefined, which differs from an empty list: that one is a valid answer
    // and means the source is missing. As nothing is thrown, `isPolling` is reset in either case.
    const sources = await enumerateSources({ kinds: [kind], limitResults: false }).catch(() => undefined)
    isPolling = false
    // Clearing the timer does not end a poll under way, so a capture that has stopped meanwhile
    // must not be noted any more.
    if (captureState.capture !== capture) return
    if (sources) noteListing(sources.some(({ id }) => id === capture.sourceId))
    else noteFailure()
  }
  repeat(capture, SOURCE_POLL_INTERVAL_MS, () => isPolling || void poll())
}

function watchDisplays(capture: ActiveCapture): void {
  let known = screens.displays
  let metricsLineAt = -Infinity
  const compare = (): void => {
    const [before, now] = [known, screens.displays]
    known = now
    // Displays are matched by id alone. Going from ids 1 and 2 to 1 and 3 therefore logs both an
    // added and a removed one.
    const hasMore = (these: readonly Display[], those: readonly Display[]): boolean =>
      these.some(({ id }) => !those.some((other) => other.id === id))
    if (hasMore(now, before)) recordCaptureImpact(capture, 'display-added')
    if (hasMore(before, now)) recordCaptureImpact(capture, 'display-removed')
    // Same displays, so something else about them has changed. Such changes can come in bursts;
    // those within a second of the last line are dropped, not logged later.
    if (hasMore(now, before) || hasMore(before, now) || performance.now() - metricsLineAt < METRICS_LINE_EVERY_MS) return
    metricsLineAt = performance.now()
    recordCaptureImpact(capture, 'display-metrics-changed')
  }
  screens.on('changed', compare)
  capture.cleanups.push(() => screens.off('changed', compare))
}

function repeat(capture: ActiveCapture, everyMs: number, action: () => void): void {
  const timer = setInterval(action, everyMs)
  capture.cleanups.push(() => clearInterval(timer))
}
