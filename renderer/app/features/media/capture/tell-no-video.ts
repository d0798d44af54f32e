import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import { messageFor } from '../errors/present-meeting-media-error.ts'

const TOAST_ID = 'no-video'

/** Says why a recording has no picture that its user believes it has. The notice stays, since its reader is looking at the call. */
export function tellNoVideo(reason: string): void {
  const title = translate('desktop:windowCapture.onlySound', 'Only sound is being recorded')
  toast({ id: TOAST_ID, variant: 'warning', duration: Infinity, title, description: reason })
}

/** A minimised window is black, and so is whatever the system keeps from being filmed. Nobody should find that out after the call. */
export function tellBlackVideo(): void {
  const title = translate('desktop:windowCapture.blackVideo', 'The video is black so far')
  const description = translate(
    'desktop:windowCapture.blackVideoDetail',
    'Nothing of the chosen source can be seen. If its window is minimised, open it.'
  )
  toast({ id: TOAST_ID, variant: 'warning', duration: Infinity, title, description })
}

export function withdrawNoVideo(): void {
  dismissToast(TOAST_ID)
}

/**
 * What the user reads of a video that has ended or could not begin. Where it broke off by itself, the failure is a stop's reason. What
 * is shared comes from the desktop, and not from the app's own list.
 */
export function lossText(failure: unknown, sourceId: string, isShared: boolean): string {
  switch (failure) {
    case 'source-ended':
    case 'source-closed':
      // Also after a press on "Stop sharing" there.
      if (isShared)
        return translate('desktop:windowCapture.sharingEnded', 'Your desktop has stopped sharing. Choose a source to go on with the video.')
      return sourceId.startsWith('screen:')
        ? translate('desktop:windowCapture.screenGone', 'The recorded screen is gone. Choose another to go on with the video.')
        : translate('desktop:windowCapture.windowGone', 'The recorded window was closed. Choose another to go on with the video.')
    case 'queue-overflow':
    case 'write-error':
      return translate('desktop:windowCapture.savedTooSlowly', 'The video could not be saved in time. Choose a source to go on with it.')
    case 'recorder-error':
    // After a reload the reason is no longer known.
    case undefined:
      return translate('desktop:windowCapture.brokeOff', 'The video broke off. Choose a source to go on with it.')
    default:
      if (isShared && failure instanceof DOMException && failure.name === 'NotReadableError')
        return translate('desktop:windowCapture.nothingShared', 'Your desktop has sent no picture. Choose another window or screen.')
      return messageFor(failure)
  }
}

export function diskGoneText(): string {
  return translate(
    'desktop:meetingMediaStorage.cannotWriteDescription',
    'The disk is full or no longer connected. What was saved so far is kept.'
  )
}
