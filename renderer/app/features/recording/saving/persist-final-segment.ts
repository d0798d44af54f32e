import { TranscriptService } from '#packages/openapi-client/index.ts'
import type { AttachTextBody } from '#packages/openapi-client/operations/index.ts'
import { wait } from '../../../base/time/wait.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { recordingFinalSequence } from '../capture-reports/final-sequence.ts'
import { isRefusedForGood, successorOf } from '../local-sessions.ts'
import { hasFailedBefore, type RecordedFinal, type SaveFailure } from '../state/recording-work-store.ts'
import { finalPersistenceDrain } from './final-persistence-drain.ts'
import type { FinalPersistenceGate } from './final-persistence-gate.ts'
import type { SerialAttachQueue } from './serial-attach-queue.ts'

const MAX_ATTACH_RETRIES = 3
const ATTACH_RETRY_DELAY_MS = 2000
/** One request that never answers would hold up all behind it. */
const ATTACH_LIMIT_MS = 10_000

/** After "refused" and "dropped" the main process still has the final. After the others it has been told to let go of it. */
export type SaveOutcome = 'attached' | 'duplicate' | SaveFailure

interface FinalSave {
  final: RecordedFinal
  sessionId: string
  gate: FinalPersistenceGate
  queue: SerialAttachQueue
  /** Aborts when its user is no longer signed in: a request would go out in the next user's name. */
  signal: AbortSignal
  /** The backend has no place for its recording: asking once more is no use at the moment. */
  isHopeless(): boolean
  /** The backend doesn't know the session. Answers whether another one has taken its place. */
  replaceSession(): Promise<boolean>
  onRetryLadder(isRetrying: boolean): void
  onSettled(outcome: SaveOutcome): void
}

/** Saves one final to the backend, after those before it and unless it is saved already, and acknowledges it. */
export function persistFinalSegment(save: FinalSave): void {
  const { final, gate, queue } = save
  const { receipt } = final.origin
  const claim = gate.claim(receipt, () => persistFinalSegment(save))
  if (claim === 'duplicate') {
    acknowledge(final)
    save.onSettled(claim)
  }
  if (claim !== 'claimed') return
  finalPersistenceDrain.track(
    final.origin,
    queue.runExclusively(async () => {
      const outcome = save.isHopeless() ? 'refused' : await attachWithRetries(save)
      if (outcome === 'attached') acknowledge(final)
      save.onSettled(outcome)
      if (outcome === 'attached') gate.markPersisted(receipt)
      else gate.release(receipt)
    })
  )
}

async function attachWithRetries(save: FinalSave): Promise<'attached' | SaveFailure> {
  // What was given up is asked for every minute, and what is being said must not wait for it each time.
  const maxRetries = hasFailedBefore(save.final.origin) ? 0 : MAX_ATTACH_RETRIES
  let retries = 0
  let isReplaced = false
  try {
    while (!save.signal.aborted) {
      const answer = await attach(attachBodyOf(save))
      if (answer.error === undefined) return 'attached'
      if (answer.status === 404 && !isReplaced && (await save.replaceSession())) {
        isReplaced = true
        continue
      }
      if (isRefusedForGood(answer)) {
        console.warn('[persistFinalSegment] The backend refused a final:', answer.error)
        return 'refused'
      }
      if (retries === maxRetries) {
        console.warn('[persistFinalSegment] Dropping adhoc transcript after retries:', answer.error)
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

function attachBodyOf({ final: { segment, window, origin }, sessionId }: FinalSave): AttachTextBody {
  const { sessionId: currentSessionId, beganMs } = successorOf(sessionId) ?? { sessionId, beganMs: origin.sessionBeganMs }
  // The place in one session says nothing about another.
  const position = currentSessionId === origin.sessionId ? origin.position : undefined
  // A session can have the end of a recording from another one, which counts anew.
  const laterMs = Math.max(0, -origin.sessionBeganMs)
  const segmentId = window
    ? [window.track ?? 'mono', segment.startTime + laterMs, segment.endTime + laterMs].join(':')
    : segment.id || origin.receipt.streamId
  const otherSide = window?.track === null ? 'unknown' : 'customer'
  const seq = recordingFinalSequence().seqFor({ sessionId: currentSessionId, segmentId, position })
  // What was said before its session began stands at the beginning of that: close together, but in the order in which it was said.
  const shiftMs = Math.min(beganMs, segment.startTime * 0.999)
  return {
    reference_id: currentSessionId,
    reference_id_type: 'local',
    text: segment.text,
    speaker: segment.speaker,
    language: 'en',
    live_metadata: {
      segment_id: segmentId,
      speaker_role: segment.isHost ? 'seller' : otherSide,
      start_ms: wholeMs(segment.startTime - shiftMs),
      end_ms: wholeMs(segment.endTime - shiftMs),
      seq
    }
  }
}

/** Has the main process let go of a final. */
export function acknowledge(final: RecordedFinal): void {
  window.desktopBridge.recording
    .notifyTranscriptPersisted({ window: final.origin.receipt, endMs: wholeMs(final.segment.endTime) })
    .catch((error: unknown) => console.warn('[persistFinalSegment] Failed to acknowledge persisted final:', error))
}

function wholeMs(time: number): number {
  return Math.max(0, Math.round(time))
}
