/** @unbuilt Only holds the place of the tray. */

import type { AppWindow } from '#native/shell/app-window.ts'

/** The tray menu. There is none yet. */
class MenuBarService {
  init(_mainWindow: () => Promise<AppWindow>): void {}

  setVisible(_isVisible: boolean): void {}

  clear(): void {}

  cleanup(): void {}
}

export const menuBarService = new MenuBarService()

export function registerMenuBarHandlers(): void {}
