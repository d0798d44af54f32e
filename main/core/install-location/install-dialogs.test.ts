/*
 * Checks what the user is told after an install, and when. One test calls the confirmation
 * directly, the other goes through the announcement, which acts only on the command-line mark and
 * waits for the window. A bare EventEmitter will do as the window, because this code only listens
 * on it and hands it to the dialog.
 */
import { EventEmitter } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { confirmInstall, type InstallDialogs } from './install-dialogs.ts'
import { announceInstallFromDiskImage } from './install-location.ts'
import { type SystemTools, systemTools } from './system-tools.ts'

const dialogs = { showMessageBox: vi.fn<InstallDialogs['showMessageBox']>(), openFixedWindow: vi.fn<InstallDialogs['openFixedWindow']>() }
const window = new EventEmitter() as AppWindow
const [commandLine, home] = [process.argv, app.getPath('home')]

afterEach(() => {
  process.argv = commandLine
  app.setPath('home', home)
  vi.resetAllMocks()
})

it.each([
  ['/Applications', 'your Applications folder'],
  ['/tmp/Applications', 'the Applications folder in your home folder']
])('tells a user of %s where the app is and shows it there', async (folder, label) => {
  // With home at /tmp, /tmp/Applications is the user's own folder and /Applications is the other
  // case.
  app.setPath('home', '/tmp')
  const run = vi.fn<SystemTools['run']>()
  // Button 1 is "Show in Finder"; 0 would leave the open command uncalled.
  dialogs.showMessageBox.mockResolvedValue(1)
  await confirmInstall(window, dialogs, { ...systemTools, run, executablePath: `${folder}/Kiroa.app/Contents/MacOS/Kiroa` })
  const detail = `It's in ${label}, so open it from there next time. The installer ejects on its own.`
  expect(dialogs.showMessageBox).toHaveBeenCalledWith(expect.objectContaining({ detail }), window)
  expect(run).toHaveBeenCalledWith('/usr/bin/open', ['-R', `${folder}/Kiroa.app`])
})

it('confirms an install once, when the main window is first shown', async () => {
  dialogs.showMessageBox.mockResolvedValue(0)
  // Without the mark on the command line, no listener may be added.
  announceInstallFromDiskImage(window, dialogs)
  expect(window.listenerCount('ready-to-show')).toBe(0)

  process.argv = [...commandLine, '--kiroa-installed-from-dmg']
  announceInstallFromDiskImage(window, dialogs)
  expect(dialogs.showMessageBox).not.toHaveBeenCalled()
  window.emit('ready-to-show')
  // The second showing must not bring the dialog again.
  window.emit('ready-to-show')
  // The dialog comes late because the confirmation first imports its modules.
  await vi.waitFor(() => expect(dialogs.showMessageBox).toHaveBeenCalledOnce())
})
