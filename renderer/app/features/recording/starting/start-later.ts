import type { FailedRecordingStart } from '#shared/recording/recording-events.ts'
import { isUnanswered } from '../../../base/session/is-network-error.ts'
import { nextStopSignal } from '../native-recording.ts'

/** The starts of notes that have no meeting yet, by the note's route id. */
const ownWays = new Map<string, () => Promise<unknown>>()

/**
 * Has a start that failed tried again by itself when what it lacked is back, in its own way if it has one. Answers false when it lacked
 * nothing of the kind: then the user has to hear of the failure.
 */
export async function startLater(
  start: Omit<FailedRecordingStart, 'lacked'>,
  error: unknown,
  ownWay?: () => Promise<unknown>
): Promise<boolean> {
  const { recording } = window.desktopBridge
  const stop = nextStopSignal()
  const lacked = isUnanswered(error) ? 'connection' : undefined
  const answer = await recording.startLater({ ...start, lacked })
  if (!answer.success || !answer.isWaiting) return false
  if (ownWay) ownWays.set(start.meetingId, ownWay)
  // It may have taken a while to find out what is lacking.
  if (stop.aborted) await recording.stopRecording()
  return true
}

/** Answers whether a note's start was carried out or put off once more. One that an earlier page has begun is gone with that. */
export async function goOwnWay(routeId: string): Promise<boolean> {
  const ownWay = ownWays.get(routeId)
  ownWays.delete(routeId)
  try {
    await ownWay?.()
    return ownWay !== undefined
  } catch {
    return false
  }
}
