import { allWindows, focusedWindow, type AppWindow } from '#native/shell/app-window.ts'
import { showMessageBox, type MessageBox } from '#native/shell/message-box.ts'
import { recordingService } from '../../recording/recording-service.ts'

/** Over the window that asked, or any other that is left. */
export function showUpdateDialog(box: MessageBox, window: AppWindow | undefined): Promise<number> {
  return showMessageBox(box, window && !window.isDestroyed ? window : (focusedWindow() ?? allWindows()[0]))
}

interface RestartOffer {
  message: string
  detail: string
  /** Takes the place of the detail during a recording, which a restart would break off. */
  afterRecording: string
}

/** Answers whether to restart now. */
export async function offerRestart({ message, detail, afterRecording }: RestartOffer, window: AppWindow | undefined): Promise<boolean> {
  const choice: MessageBox = { type: 'info', message, detail, buttons: ['Restart now', 'Later'], defaultButton: 0, cancelButton: 1 }
  if (!isRecording() && (await showUpdateDialog(choice, window)) !== 0) return false
  // A recording may have begun while the question stood there.
  if (!isRecording()) return true
  await showUpdateDialog({ type: 'info', message, detail: afterRecording, buttons: ['OK'] }, window)
  return false
}

function isRecording(): boolean {
  const state = recordingService.getState()
  return state.isRecording || state.isInterrupted
}
