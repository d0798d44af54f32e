import type { FailedRecordingStart } from '#shared/recording/recording-events.ts'
import { isUnanswered } from '../../../base/session/is-network-error.ts'
import { nextStopSignal } from '../native-recording.ts'

/** Starts that need more than their meeting, by its id or that of the note it is for. */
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

/** Each holds for one try. */
export function takeOwnWay(meetingId: string): (() => Promise<unknown>) | undefined {
  const ownWay = ownWays.get(meetingId)
  ownWays.delete(meetingId)
  return ownWay
}
