import { useEffect } from 'react'
import { useFollowingState } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isWaitingToGoOn } from '../../recording/state/native-capture.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import type { BoundRecording } from './use-bound-recording.ts'

/** An interrupted recording that goes on has its video again, without a question: its user is in the call. */
export function useFilmAgain(controller: MeetingMediaController, { meetingId, isUnderWay }: BoundRecording, isWanted: boolean): void {
  const [goesOn] = useFollowingState(meetingId, (id) => id !== null && isWaitingToGoOn(id))
  const isDue = goesOn && isUnderWay && isWanted
  useEffect(() => {
    if (isDue && meetingId) detach(controller.filmAgain(meetingId), 'film on after an interruption')
  }, [controller, isDue, meetingId])
}
