/*
 * Chooses the text for a playback failure by searching the unwrapped message for known phrases.
 * The causes are tried one after another and the first match wins, down to a general text. The
 * test for recordings that are gone for good is exported too, so that a caller can tell whether to
 * offer another try.
 */
import { translate } from '#packages/i18n/index.ts'
import { OTHERS_COULD_CHANGE_VIDEO } from '#shared/media/meeting-recording.ts'
import { unwrapBridgeErrorMessage } from './unwrap-bridge-error-message.ts'

/** What the user reads of a recording that could not be made playable. */
export function presentMeetingMediaPlaybackError(failure: unknown): string {
  const said = unwrapBridgeErrorMessage(failure)
  if (said.includes(OTHERS_COULD_CHANGE_VIDEO)) return said
  const text = said.toLowerCase()
  // This must come before the next check, which matches the same phrase and would say that the
  // video is no longer on the device.
  if (text.includes('nothing was captured'))
    return translate(
      'desktop:meetingMediaPreview.nothingCaptured',
      'This recording stopped before any video or audio was saved, so there is nothing to play.'
    )
  if (isMeetingMediaPlaybackUnrecoverable(failure))
    return translate(
      'desktop:meetingMediaPreview.filesRemoved',
      'This video is no longer on this device, so it cannot be played or processed again.'
    )
  // "ffmpeg" counts only together with "unavailable": a message such as "FFmpeg playback export
  // failed: No space left on device" has to reach the check for space below.
  if (/processing component|executable/.test(text) || (text.includes('ffmpeg') && text.includes('unavailable')))
    return translate(
      'desktop:meetingMediaPreview.processingComponentMissing',
      'Playback processing is unavailable. Restart Kiroa Desktop, then try again.'
    )
  if (/free space|no space left/.test(text))
    return translate(
      'desktop:meetingMediaPreview.noRoom',
      'There is not enough free space to prepare this video. Free some, then try again.'
    )
  if (text.includes('folder could not be used'))
    return translate(
      'desktop:meetingMediaPreview.folderUnusable',
      'The folder of this video cannot be reached. If it is on another disk, connect that disk and try again.'
    )
  if (/no audio|audio track|audio stream/.test(text))
    return translate(
      'desktop:meetingMediaPreview.noAudio',
      'This recording has no audio track, so playback could not be prepared. Try recording again.'
    )
  // Such general words are tried last, after the causes that can be named more exactly.
  if (/corrupt|invalid data|could not read|could not parse/.test(text))
    return translate('desktop:meetingMediaPreview.corruptFile', 'This recording file could not be read. Try recording again.')
  return translate('desktop:meetingMediaPreview.error', 'Playback could not be prepared. Try again.')
}

/** Whether the recording's files are gone for good, so that another try makes no sense. */
export function isMeetingMediaPlaybackUnrecoverable(failure: unknown): boolean {
  // A recording that never captured anything counts as well, though it has a text of its own. The
  // message is not in lower case here, hence the flag for ignoring case.
  return /original capture was removed|nothing was captured|session\.json is missing/i.test(unwrapBridgeErrorMessage(failure))
}
