import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

const TOAST_ID = 'meeting-media-source-gone'

/** Says that nothing is filmed any more, and how to go on. */
export function tellSourceGone(kind: MeetingMediaSource['kind'] | null): void {
  const title = translate('desktop:windowCapture.videoPaused', 'Video paused')
  toast({ id: TOAST_ID, title, description: sourceGoneText(kind), duration: 10_000 })
}

/** A notice in a window that is out of sight waits there, and may have become untrue by the time that it is seen. */
export function withdrawSourceGone(): void {
  dismissToast(TOAST_ID)
}

/** Also stands beside Stop for as long as it holds. */
export function sourceGoneText(kind: MeetingMediaSource['kind'] | null): string {
  return kind === 'screen'
    ? translate('desktop:windowCapture.screenGone', 'The recorded screen is gone. Choose another to go on with the video.')
    : translate('desktop:windowCapture.windowGone', 'The recorded window was closed. Choose another to go on with the video.')
}
