import { allWindows, focusedWindow, type AppWindow } from '#native/shell/app-window.ts'
import { showMessageBox, type MessageBox } from '#native/shell/message-box.ts'

/** Over the window that asked, or any other that is left. */
export function showUpdateDialog(box: MessageBox, window: AppWindow | undefined): Promise<number> {
  return showMessageBox(box, window && !window.isDestroyed ? window : (focusedWindow() ?? allWindows()[0]))
}

/** Answers whether the user wants to restart now. */
export async function offerRestart(message: string, detail: string, window: AppWindow | undefined): Promise<boolean> {
  const buttons = ['Restart now', 'Later']
  return (await showUpdateDialog({ type: 'info', message, detail, buttons, defaultButton: 0, cancelButton: 1 }, window)) === 0
}
