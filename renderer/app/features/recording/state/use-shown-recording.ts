import { useMemo } from 'react'
import { isHeardMeanwhile } from '#shared/recording/recording-events.ts'
import { type ActiveRecording, useActiveRecordingStore } from './active-recording-store.ts'
import { useRecordingStore } from './recording-store.ts'

/** What every page shows as being recorded. A start that only waits to be written down counts, since it is heard. */
export function useShownRecording(): ActiveRecording {
  const asked = useActiveRecordingStore()
  const heard = useRecordingStore(({ interruptions }) => interruptions.find(isHeardMeanwhile))
  return useMemo(() => {
    if (!heard || asked.status !== 'none') return asked
    const { meetingId, meetingTitle: title = null, recorded } = heard
    return { status: 'starting', meetingId, title, startedAt: null, startingAction: recorded === 'text' ? 'resume' : 'start' }
  }, [asked, heard])
}
