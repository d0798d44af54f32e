import type { VideoTimestamp } from '#shared/media/capture.ts'
import { MAX_CHUNK_BYTES } from '../session/capture-store.ts'
import { monotonicNs } from '../session/monotonic-clock.ts'
import { isCount, isPlainObject } from '../value-checks.ts'
import { captureState, type ActiveCapture } from './active-capture.ts'
import { recordCaptureImpact } from './capture-monitors.ts'
import { parseMeetingMediaVideoDiagnostics } from './parse-diagnostics.ts'
import { requestStop } from './stop-capture.ts'

// What the page sends while it records. A write that fails has stopped the capture before the page hears of it.

const NO_CAPTURE = 'no matching active capture'
const INVALID_TIMING = 'invalid video timing entry'

/** So old, on average, is a change that a frame shows when it is recorded: half the time between two frames, and its way into the page. */
const FRAME_AGE_MS = 40

/** No message is under way for longer. A greater difference is a clock that was set in between. */
const MOST_DELAY_MS = 10_000

let transcriptPositionMsForMeeting = (_meetingId: string): number | undefined => undefined

/** The meeting's recording says through this how far its transcript has got. */
export function setTranscriptPositionProbe(probe: (meetingId: string) => number | undefined): void {
  transcriptPositionMsForMeeting = probe
}

export async function appendChunk(sessionId: string, chunk: Uint8Array): Promise<void> {
  const capture = activeCapture(sessionId, NO_CAPTURE)
  requireRunning(capture)
  if (!(chunk instanceof Uint8Array)) throw new Error('chunk must be an ArrayBuffer')
  if (chunk.length > MAX_CHUNK_BYTES) throw new Error('chunk too large')
  await orStop(capture, capture.store.appendChunk(chunk), 'capture storage failed')
}

export async function appendVideoTimestamp(sessionId: string, entry: VideoTimestamp): Promise<void> {
  const capture = activeCapture(sessionId, INVALID_TIMING)
  if (!isPlainObject(entry)) throw new Error(INVALID_TIMING)
  requireRunning(capture)
  const { timestampUs, arrivalMs, sequence } = entry
  if (!isCount(timestampUs) || !Number.isFinite(arrivalMs) || !isCount(sequence)) throw new Error(INVALID_TIMING)
  if (capture.videoFramesStalledAt !== undefined) recordCaptureImpact(capture, 'video-frames-resumed', capture.videoFramesStalledAt)
  capture.videoFramesStalledAt = undefined
  capture.lastVideoFrameAt = performance.now()
  const written = capture.store.appendVideoTimestamp({ timestampUs, arrivalMs, sequence, arrivalMonotonicNs: monotonicNs() })
  await orStop(capture, written, 'Could not store video timing')
}

/**
 * The moment by which the export puts picture and sound together: `startedAt` is when the first frame was recorded, on the
 * computer's clock. Both processes can be busy just then, and the message late.
 */
export function markVideoStarted(sessionId: string, given: unknown, startedAt: unknown): void {
  const capture = activeCapture(sessionId, NO_CAPTURE)
  const diagnostics = parseMeetingMediaVideoDiagnostics(given)
  if (given !== undefined && !diagnostics) throw new Error('invalid video capture diagnostics')
  requireRunning(capture)
  const { store, identity } = capture
  const delayMs = isCount(startedAt) ? Date.now() - startedAt : 0
  const ageMs = FRAME_AGE_MS + (delayMs > 0 && delayMs < MOST_DELAY_MS ? delayMs : 0)
  const shownAt = String(process.hrtime.bigint() - BigInt(ageMs) * 1_000_000n)
  if (!capture.videoStartedMonotonicNs) {
    capture.lastVideoFrameAt = performance.now()
    capture.videoStartedMonotonicNs = shownAt
    const transcriptOffsetMs = identity.meetingId ? transcriptPositionMsForMeeting(identity.meetingId) : undefined
    store.updateMetadata({ videoStartedMonotonicNs: shownAt, transcriptOffsetMs })
  }
  store.markSegmentVideoStarted(shownAt)
  if (!diagnostics) return
  const earlier = capture.videoCaptureDiagnostics
  capture.videoCaptureDiagnostics = {
    ...earlier,
    ...diagnostics,
    firstSourceFrame: diagnostics.firstSourceFrame ?? earlier?.firstSourceFrame
  }
  store.updateMetadata({ videoCapture: capture.videoCaptureDiagnostics })
}

function activeCapture(sessionId: string, refusal: string): ActiveCapture {
  const { capture } = captureState
  if (!capture || capture.identity.sessionId !== sessionId) throw new Error(refusal)
  return capture
}

function requireRunning({ suspended }: ActiveCapture): void {
  if (suspended) throw new Error('capture is paused for a page reload')
}

async function orStop(capture: ActiveCapture, write: Promise<void>, message: string): Promise<void> {
  try {
    await write
  } catch (cause) {
    await requestStop(capture, 'write-error')
    throw new Error(message, { cause })
  }
}
