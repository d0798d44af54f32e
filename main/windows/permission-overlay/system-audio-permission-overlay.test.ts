/*
 * Tests the permission overlay with fake panels and fake timers, so that its polls run exactly as
 * far as each test advances the clock. The page's messages are posted through the real page
 * channels, and the permission answers come from spies. All tests share the one exported overlay,
 * which is closed after each of them.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { fileDrag } from '#native/shell/file-drag.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { showMainWindow } from '../../core/main-window/main-window.ts'
import { macSystem, permissions } from '../../core/permissions/permissions.ts'
import { loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { systemAudioPermissionOverlay as overlay } from './system-audio-permission-overlay.ts'

class FakePanel extends EventEmitter {
  readonly page = { send: vi.fn() } as unknown as Page
  isDestroyed = false
  /**
   * Emits 'closed' synchronously, so the overlay's own handler runs in the middle of its close.
   */
  destroy(): void {
    this.isDestroyed = true
    this.emit('closed')
  }
}

const panels: FakePanel[] = []
const mainWindow = {} as AppWindow
const check = vi.spyOn(permissions, 'checkNativePermissions')
const isTrusted = vi.spyOn(macSystem, 'isAccessibilityTrusted')
const openSettings = vi.spyOn(macSystem, 'openSettings')
/**
 * Speaks as the page of the newest panel unless another is given; the default is looked up at each
 * call.
 */
const say = (action: string, { page } = panels.at(-1)!) => pageChannels.post({ page }, `system-audio-overlay:${action}`, [])

vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => 'darwin' }))
vi.mock('../../core/main-window/main-window.ts', () => ({ showMainWindow: vi.fn(async () => {}) }))
vi.mock('./system-settings-module.ts', () => ({
  // Null bounds stand for System Settings without a window.
  getSystemSettingsWindowModule: () => ({ getSystemSettingsWindowBounds: () => null, getAppIconPng: () => 'AAAA' })
}))
vi.mock('../auxiliary/auxiliary-window.ts', async (original) => ({
  ...(await original<object>()),
  // push returns the new length, so one less is the index of the panel just added.
  createAuxiliaryWindow: () => panels[panels.push(new FakePanel()) - 1],
  loadAuxiliaryWindow: vi.fn(),
  keepAppInDock() {}
}))
overlay.registerIpc()

beforeEach(() => {
  vi.useFakeTimers().clearAllMocks()
  panels.length = 0
  check.mockResolvedValue({ screenRecording: 'denied' } as never)
  isTrusted.mockReturnValue(false)
})
afterEach(() => overlay.close(false))

it('keeps a panel of the same kind, replaces one of the other, and gives way to the main window at the grant', async () => {
  // Three calls make two panels: the second call reuses the first panel, the third replaces it.
  // The settings pane is opened all three times.
  for (const kind of ['system-audio', 'system-audio', 'accessibility'] as const) await overlay.present(mainWindow, kind)
  expect(openSettings.mock.calls.map(([url]) => url.split('_')[1])).toEqual(['ScreenCapture', 'ScreenCapture', 'Accessibility'])
  // The first panel is no longer the current window, so its message must not close the second.
  say('dismiss', panels[0])
  // No page has said 'ready', so the missing settings window is not counted and the panel survives
  // far more than twenty polls.
  await vi.advanceTimersByTimeAsync(5000)
  expect(panels.map(({ isDestroyed }) => isDestroyed)).toEqual([true, false])
  isTrusted.mockReturnValue(true)
  await vi.advanceTimersByTimeAsync(150)
  expect(panels[1]!.isDestroyed).toBe(true)
  expect(showMainWindow).toHaveBeenCalledOnce()
})

it('outlives a permission check that fails', async () => {
  await overlay.present(mainWindow)
  // The poll at 150 ms is rejected and the one at 300 ms finds the grant, which shows that the
  // interval goes on after a failure.
  check.mockRejectedValueOnce(new Error('no answer')).mockResolvedValue({ screenRecording: 'granted' } as never)
  await vi.advanceTimersByTimeAsync(300)
  expect(showMainWindow).toHaveBeenCalledOnce()
})

it('closes quietly after twenty polls without System Settings', async () => {
  await overlay.present(mainWindow)
  say('ready')
  // 'ready' itself makes the first count and 1800 ms add eighteen, which is nineteen. The next 100
  // ms bring the twentieth.
  await vi.advanceTimersByTimeAsync(1800)
  expect(panels[0]!.isDestroyed).toBe(false)
  await vi.advanceTimersByTimeAsync(100)
  expect(panels[0]!.isDestroyed).toBe(true)
  expect(showMainWindow).not.toHaveBeenCalled()
})

it('does not poll for a panel that was dismissed while it loaded', async () => {
  // The panel exists by the time its page loads, so the dismissal reaches it before present goes
  // on.
  vi.mocked(loadAuxiliaryWindow).mockImplementationOnce(async () => say('dismiss'))
  await overlay.present(mainWindow)
  await vi.advanceTimersByTimeAsync(1000)
  expect(check).not.toHaveBeenCalled()
})

it('drags the app bundle, where there is one', async () => {
  await overlay.present(mainWindow)
  say('start-drag')
  expect(fileDrag.last).toBeUndefined()
  // The path is read at each drag, so the same panel now finds a bundle.
  process.execPath = '/Applications/Kiroa.app/Contents/MacOS/Kiroa'
  say('start-drag')
  expect(fileDrag.last?.path).toBe('/Applications/Kiroa.app')
})
