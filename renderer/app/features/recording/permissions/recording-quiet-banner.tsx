import { translate } from '#packages/i18n/index.ts'
import { RecordingNotice } from '../recording-notice.tsx'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'

/** Says that a running recording has heard nobody for a while. */
export function RecordingQuietBanner() {
  const isQuiet = useRecordingStore((recording) => recording.isTranscriptQuiet && isRecordingLive(recording))
  if (!isQuiet) return null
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
