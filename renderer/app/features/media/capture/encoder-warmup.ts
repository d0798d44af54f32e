/*
 * Runs a recorder on a throwaway stream for about a quarter of a second and logs how that went.
 * The page-wide set of tried types and the one running entry decide whether a call starts a run,
 * joins one or does nothing. A cancelled run is stopped through its abort signal and takes its
 * type out of the set again.
 */
import type { CaptureBrowser } from './capture-browser.ts'
import { activeRealCaptureOwners } from './capture-owners.ts'
import { stopTracks } from './media-tracks.ts'

const ENCODER_WARMUP_RUN_MS = 250
const ENCODER_WARMUP_MAX_MS = 1500
const TIME_SLICE_MS = 100

/** Every type is warmed up once in the life of the page. */
const attemptedWarmupMimes = new Set<string>()
let running: { mimeType: string; cancellation: AbortController; promise: Promise<void> } | undefined

/** Encodes a moment of black and throws it away, so that a real capture finds the encoder started. Never fails. */
export async function runEncoderWarmup(browser: CaptureBrowser, mimeType: string, videoBitsPerSecond: number): Promise<void> {
  if (activeRealCaptureOwners.size > 0 || attemptedWarmupMimes.has(mimeType)) return
  // Only another type gets here, since the running one is in the set already. The caller waits for
  // that run, and its own type stays untried.
  if (running) return running.promise
  attemptedWarmupMimes.add(mimeType)
  const cancellation = new AbortController()
  const promise = warmUp(browser, { mimeType, videoBitsPerSecond }, cancellation.signal).then(() => {
    // A cancelled run proves nothing about the encoder, so its type may be tried again.
    if (cancellation.signal.aborted) attemptedWarmupMimes.delete(mimeType)
    running = undefined
  })
  running = { mimeType, cancellation, promise }
  return promise
}

/** Settles when no warm-up runs any more, other than one of the type to spare. */
export async function cancelActiveWarmup(sparedMimeType?: string): Promise<void> {
  if (!running || running.mimeType === sparedMimeType) return
  running.cancellation.abort()
  await running.promise
}

async function warmUp(browser: CaptureBrowser, options: { mimeType: string; videoBitsPerSecond: number }, cancelled: AbortSignal) {
  const startedAt = performance.now()
  const tell = (outcome: string) =>
    console.info('[meeting-media] encoder warmup', {
      mime_type: options.mimeType,
      outcome,
      duration_ms: Math.round(performance.now() - startedAt)
    })
  // The order matters: the first flag that is set names the outcome. A run that gave a chunk and
  // was then cancelled is logged as "cancelled".
  const seen = { timeout: false, cancelled: false, failed: false, completed: false }
  const timers: ReturnType<typeof setTimeout>[] = []
  const after = (ms: number) => new Promise((resolve) => timers.push(setTimeout(resolve, ms)))
  // One deadline serves both races below, so running and stopping together take at most 1500 ms.
  const deadline = after(ENCODER_WARMUP_MAX_MS).then(() => (seen.timeout = true))
  let stream: MediaStream | undefined

  try {
    if (!browser.isTypeSupported(options.mimeType)) throw new Error('Unsupported type')
    stream = browser.createWarmupStream()
    const recorder = browser.createRecorder(stream, options)
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size === 0 || seen.completed) return
      seen.completed = true
      tell('first_nonempty_chunk')
    })
    const failure = nextEvent(recorder, 'error').then(() => (seen.failed = true))
    const stopped = nextEvent(recorder, 'stop')
    recorder.start(TIME_SLICE_MS)
    // Nothing above waits, so the abort listener is in place before anybody can cancel.
    await Promise.race([after(ENCODER_WARMUP_RUN_MS), failure, nextEvent(cancelled, 'abort'), deadline])
    if (recorder.state !== 'inactive') recorder.stop()
    stopTracks(stream)
    // A recorder gives its last data before its stop event, so waiting here lets a late chunk
    // still count.
    await Promise.race([stopped, deadline])
  } catch {
    seen.failed = true
    stopTracks(stream)
  }
  timers.forEach(clearTimeout)
  seen.cancelled = cancelled.aborted
  tell(Object.entries(seen).find(([, isSeen]) => isSeen)?.[0] ?? 'empty')
}

function nextEvent(target: EventTarget, type: string): Promise<unknown> {
  return new Promise((resolve) => target.addEventListener(type, resolve, { once: true }))
}
