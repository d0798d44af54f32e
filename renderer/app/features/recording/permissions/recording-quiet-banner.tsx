/*
 * Shows a warning while the store marks the transcript of a live recording as quiet. It measures
 * no time itself: the 60 seconds in the title are fixed text and have to agree with whatever sets
 * the flag.
 */
import { TriangleAlert } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, AlertTitle } from '#packages/ui/index.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'

/** Says that a running recording has heard nobody for a while. */
export function RecordingQuietBanner() {
  // The selector yields a boolean, so other changes in the store do not render the banner again.
  const isQuiet = useRecordingStore((recording) => recording.isTranscriptQuiet && isRecordingLive(recording))
  if (!isQuiet) return null
  return (
    <Alert variant="warning" className="mx-4 mb-2 w-auto">
      <TriangleAlert />
      <AlertTitle>{translate('desktop:recording.quiet.title', 'No speech detected for 60 seconds')}</AlertTitle>
      <AlertDescription>
        {translate('desktop:recording.quiet.description', 'If people have joined and are talking, check your mic and system audio.')}
      </AlertDescription>
    </Alert>
  )
}
