import { TranscriptService } from '#packages/openapi-client/index.ts'
import type { AttachTextBody } from '#packages/openapi-client/operations/index.ts'
import type { TranscriptSegment, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'
import { wait } from '../../../base/time/wait.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { recordingFinalSequence } from '../capture-reports/final-sequence.ts'
import { rangeOf } from '../state/final-ranges.ts'
import { finalPersistenceDrain } from './final-persistence-drain.ts'
import type { FinalPersistenceGate } from './final-persistence-gate.ts'
import type { SerialAttachQueue } from './serial-attach-queue.ts'

const MAX_ATTACH_RETRIES = 3
const ATTACH_RETRY_DELAY_MS = 2000
/** One request that never answers would hold up all behind it. */
const ATTACH_LIMIT_MS = 10_000
/** Refusals that say nothing against the sentence itself. */
const PASSING_REFUSALS = [401, 408, 425, 429]

/** After "dropped" the main process still has the final. After any other outcome it has been told to let go of it. */
export type SaveOutcome = 'attached' | 'duplicate' | 'refused' | 'dropped'

interface FinalSave {
  sessionId: string
  segment: TranscriptSegment
  window: TranscriptWindowIdentity
  /** Its place in its recording. */
  position: number
  gate: FinalPersistenceGate
  queue: SerialAttachQueue
  /** Aborts when its user is no longer signed in: a request would go out in the next user's name. */
  signal: AbortSignal
  onRetryLadder(isRetrying: boolean): void
  onSettled(outcome: SaveOutcome): void
}

/** Saves one final to the backend, after those before it and unless a copy of it is saved, and acknowledges it. */
export function persistFinalSegment(save: FinalSave): void {
  const { segment, window, gate, queue } = save
  const claim = gate.claim(window, rangeOf(window, segment), () => persistFinalSegment(save))
  if (claim === 'duplicate') acknowledge(save, 'duplicate')
  if (claim !== 'claimed') return
  finalPersistenceDrain.track(
    queue.runExclusively(async () => {
      const outcome = await attachWithRetries(save)
      if (outcome === 'dropped') {
        save.onSettled(outcome)
        gate.release(window)
      } else {
        acknowledge(save, outcome)
        gate.markPersisted(window)
      }
    })
  )
}

async function attachWithRetries(save: FinalSave): Promise<Exclude<SaveOutcome, 'duplicate'>> {
  const body = attachBodyOf(save)
  let retries = 0
  try {
    while (!save.signal.aborted) {
      const { error, status } = await attach(body)
      if (error === undefined) return 'attached'
      if (status >= 400 && status < 500 && !PASSING_REFUSALS.includes(status)) {
        console.warn('[persistFinalSegment] The backend refused a final:', error)
        return 'refused'
      }
      if (retries === MAX_ATTACH_RETRIES) {
        console.warn('[persistFinalSegment] Dropping adhoc transcript after retries:', error)
        break
      }
      if (retries++ === 0) save.onRetryLadder(true)
      await wait(ATTACH_RETRY_DELAY_MS)
    }
    return 'dropped'
  } finally {
    if (retries > 0) save.onRetryLadder(false)
  }
}

/** The status is 0 when there was no answer. */
async function attach(body: AttachTextBody): Promise<{ error: unknown; status: number }> {
  try {
    const request = TranscriptService.attachTextToTranscriptApiV1TranscriptsAttachTextPost({ body })
    const { error, response } = await withTimeout(request, ATTACH_LIMIT_MS)
    return { error, status: response?.status ?? 0 }
  } catch (error) {
    return { error, status: 0 }
  }
}

function attachBodyOf({ sessionId, segment, window, position }: FinalSave): AttachTextBody {
  const segmentId = [window.track ?? 'mono', segment.startTime, segment.endTime].join(':')
  const otherSide = window.track === null ? 'unknown' : 'customer'
  return {
    reference_id: sessionId,
    reference_id_type: 'local',
    text: segment.text,
    speaker: segment.speaker,
    language: 'en',
    live_metadata: {
      segment_id: segmentId,
      speaker_role: segment.isHost ? 'seller' : otherSide,
      start_ms: wholeMs(segment.startTime),
      end_ms: wholeMs(segment.endTime),
      seq: recordingFinalSequence().seqFor({ sessionId, segmentId, position })
    }
  }
}

function acknowledge(save: FinalSave, outcome: SaveOutcome): void {
  window.desktopBridge.recording
    .notifyTranscriptPersisted({ window: save.window, endMs: wholeMs(save.segment.endTime) })
    .catch((error: unknown) => console.warn('[persistFinalSegment] Failed to acknowledge persisted final:', error))
  save.onSettled(outcome)
}

function wholeMs(time: number): number {
  return Math.max(0, Math.round(time))
}
