/** @unbuilt Only holds the place of the menus. */

import type { AppWindow } from '#native/shell/app-window.ts'

export type JumpListTask = 'open' | 'quit'

/** What the app was started for from the taskbar's menu; the first such argument decides. */
export function jumpListTaskFromArgv(argv: readonly string[]): JumpListTask | undefined {
  const task = argv.find((argument) => argument === '--kiroa-task=open' || argument === '--kiroa-task=quit')
  return task?.slice('--kiroa-task='.length) as JumpListTask | undefined
}

export function installAppMenu(_mainWindow: AppWindow): void {}

export function installDockMenu(_mainWindow: () => Promise<AppWindow>): void {}

export function installJumpList(): void {}
