import type { AppWindow } from '#native/shell/app-window.ts'

let mainWindow: AppWindow | undefined

/** The current main window; undefined before start-up has made one and after it was closed. */
export function getMainWindow(): AppWindow | undefined {
  return mainWindow
}

export function setCurrentMainWindow(window: AppWindow | undefined): void {
  mainWindow = window
}
