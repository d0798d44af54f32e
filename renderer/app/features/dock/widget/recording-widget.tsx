import { useMeetingMediaCaptureController } from '../../media/binding/use-meeting-media-capture-controller.ts'
import { LiveState } from './live-state.tsx'
import { PastState } from './past-state.tsx'
import { SuspendedState } from './suspended-state.tsx'
import { UpcomingState } from './upcoming-state.tsx'
import { useRecordingStoreAdapter } from './use-recording-store-adapter.ts'
import type { RecordingWidgetState } from './widget-state.ts'

/** The recording of the meeting whose page is open: its controls and its transcript. */
export function RecordingWidget({ state }: { state: RecordingWidgetState }) {
  useRecordingStoreAdapter()
  const video = useMeetingMediaCaptureController(state)
  // The keys keep a search or a place in one meeting's transcript from showing in the next.
  switch (state.kind) {
    case 'hidden':
      return null
    case 'upcoming':
      return <UpcomingState key={state.meetingId} state={state} />
    case 'live':
      return <LiveState key={state.meetingId} state={state} video={video} />
    case 'suspended':
      return <SuspendedState key={state.meetingId} state={state} />
    case 'past-unfinalized':
    case 'past-finalized':
      return <PastState key={state.meetingId} state={state} />
  }
}
