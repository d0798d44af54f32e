import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

let shownId: string | undefined

/** Says why a recording has no picture that its user believes it has. It stays, since they are looking at the call. */
export function tellNoVideo(reason: string): void {
  withdrawNoVideo()
  // A toast goes a moment later, and would take one of the same id with it that has come since.
  shownId = crypto.randomUUID()
  const title = translate('desktop:windowCapture.onlySound', 'Only sound is being recorded')
  toast({ id: shownId, variant: 'warning', duration: Infinity, title, description: reason })
}

export function withdrawNoVideo(): void {
  if (shownId) dismissToast(shownId)
  shownId = undefined
}

export function sourceGoneText(kind: MeetingMediaSource['kind'] | null): string {
  return kind === 'screen'
    ? translate('desktop:windowCapture.screenGone', 'The recorded screen is gone. Choose another to go on with the video.')
    : translate('desktop:windowCapture.windowGone', 'The recorded window was closed. Choose another to go on with the video.')
}
