import { translate } from '#packages/i18n/index.ts'
import { RecordingNotice } from '../recording-notice.tsx'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'

/** Whether a running recording has heard nobody for a while. */
export const useIsQuiet = () => useRecordingStore((recording) => recording.isTranscriptQuiet && isRecordingLive(recording))

export function RecordingQuietBanner() {
  if (!useIsQuiet()) return null
  return (
    <RecordingNotice
      title={translate('desktop:recording.quiet.title', 'No speech detected for 60 seconds')}
      description={translate(
        'desktop:recording.quiet.description',
        'If people have joined and are talking, check your mic and system audio.'
      )}
    />
  )
}
