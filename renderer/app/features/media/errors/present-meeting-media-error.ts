/*
 * Turns a capture failure of unknown type into a text for the user and a flag for whether asking
 * for the permission may help. The name and the unwrapped message are searched together, first for
 * a failed listing, then for permission trouble, and last for the other known causes. The first
 * match wins, so the order of the checks is part of the result, and a general text ends the chain.
 */
import { translate } from '#packages/i18n/index.ts'
import { LISTING_FAILED, PERMISSION_TIMEOUT } from '#shared/media/capture-source.ts'
import { OTHERS_COULD_CHANGE_VIDEO } from '#shared/media/meeting-recording.ts'
import { unwrapBridgeErrorMessage } from './unwrap-bridge-error-message.ts'

interface CaptureErrorPresentation {
  message: string
  /** Asking the system for the screen recording permission may help. */
  canRequestScreenPermission: boolean
}

/** What the user reads of a capture that failed. */
export function presentMeetingMediaError(failure: unknown): CaptureErrorPresentation {
  const name = failure instanceof Error ? failure.name : ''
  // The name is joined in because a page error carries it apart from its message. All is in lower
  // case, so what is searched for must be too.
  const text = `${name} ${unwrapBridgeErrorMessage(failure)}`.toLowerCase()
  // A listing that waits for the permission says so by itself. Windows has no such permission.
  if (text.includes(LISTING_FAILED.toLowerCase()) || (isUnanswered(name, text) && window.desktopBridge.platform === 'win32'))
    return {
      message: translate('desktop:windowCapture.noAnswer', 'Your windows and screens could not be reached. Refresh and try again.'),
      canRequestScreenPermission: false
    }
  const permissionMessage = permissionMessageFor(name, text)
  // The flag follows from the permission text: it is true exactly when there is one.
  return { message: permissionMessage ?? otherMessageFor(name, failure), canRequestScreenPermission: permissionMessage !== undefined }
}

export function messageFor(failure: unknown): string {
  return presentMeetingMediaError(failure).message
}

function isUnanswered(name: string, text: string): boolean {
  // "Timed out" alone is not enough, since other work can time out as well.
  return name === PERMISSION_TIMEOUT || (text.includes('permission') && text.includes('timed out'))
}

function permissionMessageFor(name: string, text: string): string | undefined {
  // This comes before the wider test below, as "screen recording permission was denied" would
  // match that one too and be told as a delay.
  if (name === 'NotAllowedError' || name === 'SecurityError' || /permission (was )?denied/.test(text))
    return translate(
      'desktop:windowCapture.permissionDenied',
      'Screen recording permission was not granted. Allow screen recording in System Settings, then try again.'
    )
  // Any other mention of the screen recording permission ends here as well.
  if (isUnanswered(name, text) || text.includes('screen recording permission'))
    return translate(
      'desktop:windowCapture.permissionTimeout',
      'Screen recording permission is taking too long. Allow screen recording in System Settings, then try again.'
    )
  return undefined
}

function otherMessageFor(name: string, failure: unknown): string {
  if (name === 'NotFoundError')
    return translate('desktop:windowCapture.sourceUnavailable', 'No display or window was selected. Choose a source and try again.')
  if (name === 'AbortError')
    return translate('desktop:windowCapture.cancelled', 'Screen recording was cancelled. Choose a source to try again.')
  // These messages are shown in their own words, without translation.
  if (failure instanceof Error && /usable video dimensions|recording format is not supported/i.test(failure.message)) return failure.message
  const said = unwrapBridgeErrorMessage(failure)
  // The unwrapped text keeps its capitals, as it is shown unchanged.
  if (said.includes(OTHERS_COULD_CHANGE_VIDEO)) return said
  if (/Could not (create|initialize) capture output/.test(said))
    return translate(
      'desktop:windowCapture.cannotWrite',
      'The video cannot be saved. Check that the disk is connected and has more than 1 GB free.'
    )
  return translate('desktop:windowCapture.startFailed', 'Video recording could not start. Choose a source and try again.')
}
