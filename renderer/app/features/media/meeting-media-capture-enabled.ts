const STORAGE_KEY = 'kiroa-desktop-meeting-media-capture-enabled'
const CHANGE_EVENT = `${STORAGE_KEY}-change`

/** Keeps the page's own copy of whether meetings are recorded as video, which is ready before the main process answers. */
export function setMeetingMediaCaptureEnabled(isEnabled: boolean): void {
  try {
    localStorage.setItem(STORAGE_KEY, String(isEnabled))
  } catch {
    throw new Error('Unable to save the video recording preference on this device.')
  }
  window.dispatchEvent(new Event(CHANGE_EVENT))
}
