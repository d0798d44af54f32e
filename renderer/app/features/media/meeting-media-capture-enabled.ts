import { useSyncExternalStore } from 'react'
import { readStoredText } from '../../base/storage/page-storage.ts'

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

/** That copy as a live value. Video is on until the user turns it off. */
export function useMeetingMediaCaptureEnabled(): boolean {
  return useSyncExternalStore(subscribe, () => readStoredText(localStorage, STORAGE_KEY) !== 'false')
}

function subscribe(onChange: () => void): () => void {
  window.addEventListener(CHANGE_EVENT, onChange)
  return () => window.removeEventListener(CHANGE_EVENT, onChange)
}
