import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'

/** One at a time. They stay until they are closed, since their user is looking at the call. */
const NOTICE = { id: 'recording-interrupted', variant: 'warning', duration: Infinity } as const

export function showTranscriptGap(): void {
  toast({
    ...NOTICE,
    title: translate('desktop:recording.gap.title', 'Transcription lost its connection'),
    description: translate(
      'desktop:recording.gap.description',
      'It reconnects by itself. What is said in between is missing from the transcript.'
    )
  })
}

/** The way to the meeting, where it has one, is the way to resume. */
export function showRecordingInterrupted(openMeeting: (() => void) | undefined): void {
  const onClick = () => {
    dismissInterruption()
    openMeeting?.()
  }
  toast({
    ...NOTICE,
    title: translate('desktop:recording.interrupted.title', 'Recording interrupted'),
    description: translate('desktop:recording.interrupted.description', 'The transcript so far is kept. Resume to keep recording.'),
    action: openMeeting && { label: translate('desktop:recording.interrupted.view', 'View meeting'), onClick }
  })
}

export function dismissInterruption(): void {
  dismissToast(NOTICE.id)
}
