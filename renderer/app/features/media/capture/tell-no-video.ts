import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

const TOAST_ID = 'no-video'

/** Says why a recording has no picture that its user believes it has. It stays, since they are looking at the call. */
export function tellNoVideo(reason: string): void {
  const title = translate('desktop:windowCapture.onlySound', 'Only sound is being recorded')
  toast({ id: TOAST_ID, variant: 'warning', duration: Infinity, title, description: reason })
}

export function withdrawNoVideo(): void {
  dismissToast(TOAST_ID)
}

export function sourceGoneText(kind: MeetingMediaSource['kind'] | null): string {
  return kind === 'screen'
    ? translate('desktop:windowCapture.screenGone', 'The recorded screen is gone. Choose another to go on with the video.')
    : translate('desktop:windowCapture.windowGone', 'The recorded window was closed. Choose another to go on with the video.')
}

export function diskGoneText(): string {
  return translate(
    'desktop:meetingMediaStorage.cannotWriteDescription',
    'The disk is full or no longer connected. What was saved so far is kept.'
  )
}
