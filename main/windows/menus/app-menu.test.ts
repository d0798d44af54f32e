import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { dock } from '#native/shell/dock.ts'
import type { MenuItem } from '#native/shell/menus/menu-item.ts'
import { showMessageBox } from '#native/shell/message-box.ts'
import { askForNotes } from '../ask-for-notes.ts'
import { UpdateService } from '../updates/update-service.ts'
import { buildAppMenu } from './app-menu.ts'
import { installDockMenu } from './dock-menu.ts'
import { jumpListTaskFromArgv } from './jump-list.ts'
import { reloadFocusedWindow, setMeetingVideoRecordingProbe } from './reload-window.ts'

const { host, window } = vi.hoisted(() => ({ host: { platform: 'darwin' }, window: { page: { reload: vi.fn() } } }))
vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => host.platform }))
vi.mock('#native/shell/app-window.ts', async (original) => ({ ...(await original()), focusedWindow: () => window }))
vi.mock('#native/shell/message-box.ts', () => ({ showMessageBox: vi.fn() }))
vi.mock('../ask-for-notes.ts', () => ({ askForNotes: vi.fn(async () => {}) }))
app.setPath('userData', mkdtempSync(join(tmpdir(), 'menus-')))

const names = (items: readonly MenuItem[] = []): string => items.map(({ label, role }) => label ?? role ?? '|').join(' ')

it.each([
  ['darwin', 0, true, 'about | Check for updates… | Settings | services | hide hideOthers unhide | quit'],
  ['darwin', 0, false, 'about | Settings | services | hide hideOthers unhide | quit'],
  ['win32', 4, true, 'about | Check for updates…'],
  ['win32', 4, false, 'about']
])('on %s, has the update check in menu %d only where it is offered (%s)', (platform, index, isOffered, entries) => {
  host.platform = platform
  vi.spyOn(UpdateService, 'shouldShowUpdateCheck').mockReturnValue(isOffered)
  expect(names(buildAppMenu(window as unknown as AppWindow)[index]?.submenu)).toBe(entries)
})

it('asks before it reloads a page that records video', async () => {
  setMeetingVideoRecordingProbe(() => true)
  vi.mocked(showMessageBox)
    .mockImplementationOnce(async ({ cancelButton }) => cancelButton!)
    .mockResolvedValueOnce(0)
  await reloadFocusedWindow({ ignoreCache: true })
  expect(window.page.reload).not.toHaveBeenCalled()
  await reloadFocusedWindow({ ignoreCache: true })
  expect(window.page.reload).toHaveBeenCalledWith({ ignoreCache: true })
})

it('starts a meeting from the dock, once the page listens', () => {
  host.platform = 'darwin'
  installDockMenu()
  expect(names(dock.menu)).toBe('New meeting Settings | Check for updates… Restart Kiroa')
  dock.menu[0]!.click!()
  expect(askForNotes).toHaveBeenCalledWith('menu-bar:start-transcription')
})

it('takes the first whole task argument of a command line', () => {
  expect(jumpListTaskFromArgv(['--kiroa-task=quitnow', '--kiroa-task='])).toBeUndefined()
  expect(jumpListTaskFromArgv(['--kiroa-task=x', '--kiroa-task=quit', '--kiroa-task=open'])).toBe('quit')
})
