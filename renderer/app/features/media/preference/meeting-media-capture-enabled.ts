import { useSyncExternalStore } from 'react'
import { readStoredText, storeText } from '../../../base/storage/page-storage.ts'
import { deviceSetting } from '../device-setting.ts'

const KEY = 'kiroa-desktop-meeting-media-capture-enabled'
const MIGRATED_KEY = `${KEY}-migrated`
const DEFAULT_MEETING_MEDIA_CAPTURE_ENABLED = true

/** The page's own copy of whether meetings are recorded as video, which is ready before the main process answers. */
export const {
  get: getMeetingMediaCaptureEnabled,
  set: setMeetingMediaCaptureEnabled,
  subscribe: subscribeMeetingMediaCaptureEnabled
} = deviceSetting({
  key: KEY,
  parse: normalizeMeetingMediaCaptureEnabled,
  failure: 'Unable to save the video recording preference on this device.',
  isAnnounced: true
})

function normalizeMeetingMediaCaptureEnabled(text: string | undefined): boolean {
  return text === 'true' || text === 'false' ? text === 'true' : DEFAULT_MEETING_MEDIA_CAPTURE_ENABLED
}

/** The page's copy as a live value. Video is on until the user turns it off. */
export function useMeetingMediaCaptureEnabled(): boolean {
  return useSyncExternalStore(subscribeMeetingMediaCaptureEnabled, getMeetingMediaCaptureEnabled)
}

/** Brings the page's copy to the value that the main process keeps. */
export function mirrorMeetingMediaCaptureEnabled(isEnabled: boolean): void {
  try {
    if (getMeetingMediaCaptureEnabled() !== isEnabled) setMeetingMediaCaptureEnabled(isEnabled)
  } catch {
    // The next change tries again.
  }
}

/** Whether the page's copy is a no from the time when the choice was kept on the device only. */
export function hasLegacyMeetingMediaCaptureOff(): boolean {
  return readStoredText(localStorage, MIGRATED_KEY) !== 'true' && !getMeetingMediaCaptureEnabled()
}

export function markLegacyMeetingMediaCaptureMigrated(): void {
  storeText(localStorage, MIGRATED_KEY, 'true')
}
