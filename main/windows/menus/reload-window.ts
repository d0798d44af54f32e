import { focusedWindow } from '#native/shell/app-window.ts'
import { showMessageBox, type MessageBox } from '#native/shell/message-box.ts'

const WARNING: MessageBox = {
  type: 'warning',
  message: 'Reload while recording video?',
  detail: 'Screen recording pauses during the reload and resumes when the page is back. Audio keeps recording.',
  buttons: ['Reload', 'Cancel'],
  defaultButton: 1,
  cancelButton: 1
}

let probe = (): boolean => false

/** Meeting video says through this whether a capture is running. */
export function setMeetingVideoRecordingProbe(next: () => boolean): void {
  probe = next
}

export function isMeetingVideoRecording(): boolean {
  return probe()
}

/** The page records the video, so the user is asked first while it does. */
export async function reloadFocusedWindow({ ignoreCache }: { ignoreCache: boolean }): Promise<void> {
  const window = focusedWindow()
  if (!window || (isMeetingVideoRecording() && (await showMessageBox(WARNING, window)) !== 0)) return
  if (!window.isDestroyed) await window.page.reload({ ignoreCache })
}
