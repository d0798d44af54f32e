/*
 * Puts the running recording into the centre of the top bar unless its meeting is the one that is
 * open. The outer component decides whether there is anything to show and under which title. The
 * inner one, mounted only then, wires the two presses to navigation and to the stop flow.
 */
import { useNavigate } from '@tanstack/react-router'
import { useState } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { TopBarCenter } from '../../../base/top-bar/top-bar-slots.tsx'
import { finishVideoCapture } from '../../media/capture/capture-owners.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useIsMeetingOpen } from '../../notes/drafts/use-is-meeting-open.ts'
import { typeInto } from '../../notes/editing/type-ahead.ts'
import { useAdhocRecordingState } from '../../recording/starting/use-adhoc-recording-state.ts'
import { useShownRecording } from '../../recording/state/use-shown-recording.ts'
import { ActiveRecordingIsland } from './active-recording-island.tsx'
import { runIslandStopFlow } from './run-island-stop-flow.ts'

/** Shows a running recording in the top bar while another page is open. */
export function TopActiveRecordingBanner() {
  const { status, meetingId, title } = useShownRecording()
  const isOpen = useIsMeetingOpen()
  // The meeting is looked up only when the recording has no title, and an empty title counts as
  // none. The hook itself has to run on each render, so it is given null instead of being skipped.
  const { meeting } = useMeeting(title ? null : meetingId)
  // Stands after the hooks, whose order must not change between renders. It also narrows meetingId
  // to a string for the controller.
  if (status === 'none' || !meetingId || isOpen(meetingId)) return null
  return (
    <TopBarCenter>
      <ActiveRecordingIslandController meetingId={meetingId} title={titleOrFallback(title || meeting?.title || null)} status={status} />
    </TopBarCenter>
  )
}

interface ActiveRecordingIslandControllerProps {
  meetingId: string
  title: string
  status: 'starting' | 'recording'
}

function ActiveRecordingIslandController({ meetingId, title, status }: ActiveRecordingIslandControllerProps) {
  const navigate = useNavigate()
  const { stopRecording, isStopping } = useAdhocRecordingState(meetingId)
  // Raised by runIslandStopFlow until the stop settles. Either this or isStopping closes the
  // island, so a failed stop brings it back once both are false.
  const [isDismissing, setDismissing] = useState(false)

  function returnToRecording(): void {
    typeInto(meetingId)
    detach(navigate({ to: '/meetings/$meetingId', params: { meetingId } }), 'open the recording')
  }

  // The two stops run side by side. Neither is awaited, so a slow or rejected end of the video
  // doesn't hold back the recording's, and a failed stop ends up in detach.
  function stop(): void {
    detach(finishVideoCapture(), 'stop the video')
    detach(runIslandStopFlow({ stopRecording, setDismissing }), 'stop the recording')
  }

  return (
    <ActiveRecordingIsland title={title} status={status} isStopping={isStopping || isDismissing} onOpen={returnToRecording} onStop={stop} />
  )
}
