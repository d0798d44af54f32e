import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

/** Says that nothing is filmed any more, and how to go on. Answers the reason, which stays beside Stop. */
export function tellSourceGone(kind: MeetingMediaSource['kind'] | null): string {
  const reason =
    kind === 'screen'
      ? translate('desktop:windowCapture.screenGone', 'The recorded screen is gone. Choose another to go on with the video.')
      : translate('desktop:windowCapture.windowGone', 'The recorded window was closed. Choose another to go on with the video.')
  toast({ title: translate('desktop:windowCapture.videoPaused', 'Video paused'), description: reason, duration: 10_000 })
  return reason
}
