/*
 * Checks which text the user reads for a failed capture or playback, and which further step is
 * offered. Failures are built in two shapes, as errors of the page with a name and as errors that
 * crossed the bridge with its prefix around them. Each table row runs one failure through the
 * presenters and looks for a telling part of the text.
 */
import { expect, it, vi } from 'vitest'
import { OTHERS_COULD_CHANGE_VIDEO } from '#shared/media/meeting-recording.ts'
import { presentMeetingMediaError } from './present-meeting-media-error.ts'
import { isMeetingMediaPlaybackUnrecoverable, presentMeetingMediaPlaybackError } from './present-meeting-media-playback-error.ts'
import { unwrapBridgeErrorMessage } from './unwrap-bridge-error-message.ts'

const named = (name: string, message = '') => Object.assign(new Error(message), { name })
/**
 * The error's name stands in the text here, not in the name property. Unwrapping removes a plain
 * "Error:" but leaves another name, by which a failed listing is still recognised.
 */
const fromMain = (message: string, name = 'Error') => new Error(`Error invoking remote method 'meeting-media:start': ${name}: ${message}`)

// The same words about the WEBM format are shown as they are when they come in an Error, but give
// the general text when they come as a bare string.
it.each([
  [named('NotAllowedError'), 'was not granted', true],
  [fromMain('Screen recording permission was denied.'), 'was not granted', true],
  [fromMain('Screen recording permission timed out.'), 'is taking too long', true],
  [fromMain('Could not enumerate capturable sources', 'MeetingMediaListingFailed'), 'could not be reached', false],
  [named('MeetingMediaListingFailed', 'Source enumeration timed out.'), 'could not be reached', false],
  [named('MeetingMediaPermissionTimeout'), 'is taking too long', true],
  [named('NotFoundError'), 'No display or window was selected.', false],
  [named('AbortError'), 'was cancelled', false],
  [new Error('The selected WEBM recording format is not supported.'), 'The selected WEBM', false],
  ['The selected WEBM recording format is not supported.', 'could not start', false],
  [fromMain('Could not initialize capture output'), 'cannot be saved', false],
  [fromMain(`Others ${OTHERS_COULD_CHANGE_VIDEO}. Choose another folder.`), 'Others could take', false],
  [undefined, 'could not start', false]
])('presents the capture failure %s', (failure, text, canRequestScreenPermission) => {
  // On win32 the rows about an unanswered permission would get the text of a failed listing
  // instead.
  vi.stubGlobal('desktopBridge', { platform: 'darwin' })
  expect(presentMeetingMediaError(failure)).toEqual({ message: expect.stringContaining(text), canRequestScreenPermission })
})

// The last column says whether another try is pointless. A full disk or an unreachable folder can
// be put right, so those rows are false.
it.each([
  ['Cannot export playback: nothing was captured', 'there is nothing to play', true],
  ['Cannot export playback: session.json is missing or invalid', 'no longer on this device', true],
  ['Playback processing component is unavailable; reinstall Kiroa Desktop and try again', 'Restart Kiroa Desktop', false],
  ["Cannot export playback: the recording's folder could not be used (EIO)", 'connect that disk', false],
  ['FFmpeg playback export failed: Error writing trailer: No space left on device', 'not enough free space', false],
  [`Others ${OTHERS_COULD_CHANGE_VIDEO}. Choose another folder.`, 'Others could take', false],
  ['Cannot export playback: no audio frames', 'has no audio track', false],
  ['Invalid data found when processing input', 'could not be read', false],
  ['Playback belongs to a different meeting.', 'Playback could not be prepared.', false]
])('presents the playback failure "%s"', (message, text, isUnrecoverable) => {
  expect(presentMeetingMediaPlaybackError(fromMain(message))).toContain(text)
  expect(isMeetingMediaPlaybackUnrecoverable(fromMain(message))).toBe(isUnrecoverable)
  // The whole text is compared, so nothing of the prefix may remain and nothing of the message may
  // be lost.
  expect(unwrapBridgeErrorMessage(fromMain(message))).toBe(message)
})
