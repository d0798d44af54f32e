import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { setCurrentMainWindow } from '../../core/main-window/current-main-window.ts'
import { tellMainPagePatiently } from '../tell-main-page.ts'
import { FakeWindow } from '../test-support/fake-window.ts'
import { NotificationManagerImpl } from './notification-manager.ts'

const windows: FakeWindow[] = []
const pointer = vi.hoisted(() => ({ x: 0, y: 0, isLost: false }))

vi.mock('../tell-main-page.ts', () => ({ tellMainPagePatiently: vi.fn() }))
vi.mock('#native/shell/open-url.ts', () => ({ openUrl: vi.fn(async () => {}) }))
vi.mock('#native/shell/screens.ts', () => {
  const displays = [0, 1440].map((x) => {
    const area = { x, y: 0, width: 1440, height: 900 }
    return { id: String(x), bounds: area, workArea: area }
  })
  const nearest = ({ x }: { x: number }) => displays[x < 1440 ? 0 : 1]
  return { screens: { displays, primary: displays[0], nearest, matching: nearest, cursor: async () => pointer, on() {}, off() {} } }
})
vi.mock('../auxiliary/auxiliary-window.ts', async (original) => ({
  ...(await original<object>()),
  createAuxiliaryWindow: () => windows[windows.push(new FakeWindow()) - 1],
  loadAuxiliaryWindow: async (window: FakeWindow, _kind: string, fragment?: string) => {
    if (fragment) window.content = JSON.parse(decodeURIComponent(fragment)).id
  }
}))

let manager: NotificationManagerImpl
let mainWindow: FakeWindow

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(tellMainPagePatiently).mockReset().mockResolvedValue()
  windows.length = 0
  Object.assign(pointer, { x: 0, y: 0, isLost: false })
  mainWindow = new FakeWindow()
  manager = new NotificationManagerImpl()
  manager.setMainWindow(mainWindow as unknown as AppWindow)
  setCurrentMainWindow(mainWindow as unknown as AppWindow)
})

afterEach(() => {
  manager.cleanup()
  setCurrentMainWindow(undefined)
  vi.useRealTimers()
})

function notify(id: string, more: Partial<NotificationRecord> = {}): void {
  const actions: NotificationRecord['actions'] = [{ id: 'open', label: 'Open', type: 'navigate', target: '/' }]
  manager.notify({ id, createdAt: 0, category: 'recording', priority: 1, title: id, body: '', source: 'local', actions, ...more })
}

async function shown(): Promise<(string | undefined)[]> {
  await vi.advanceTimersByTimeAsync(300)
  return windows.filter((window) => window.isVisible && !window.isDestroyed).map(({ content }) => content)
}

function click(from: FakeWindow, notificationId: string, actionId = 'open'): void {
  from.says(IPC_CHANNELS.NOTIFICATION_WINDOW_ACTION, { notificationId, actionId })
}

const clicksTold = () => vi.mocked(tellMainPagePatiently).mock.calls.map(([, , click]) => click)

it('shows three at a time, and gives the place of a crashed one to the most urgent that waits', async () => {
  for (const id of ['a', 'b', 'c', 'd']) notify(id)
  notify('urgent', { priority: 0 })
  expect(await shown()).toEqual(['a', 'b', 'c'])
  const top = windows[0]!.bounds.y
  expect(windows[1]!.bounds.y).toBe(top + windows[0]!.bounds.height + 8)
  windows[0]!.destroy()
  expect(await shown()).toEqual(['b', 'c', 'urgent'])
  expect(windows[1]!.bounds.y).toBe(top)
})

it.each(['dismissAll', 'cleanup'] as const)('opens no waiting notice after %s', async (end) => {
  for (const id of ['a', 'b', 'c', 'd']) notify(id)
  await shown()
  manager[end]()
  expect(await shown()).toEqual([])
  expect(windows).toHaveLength(3)
})

it.each([
  ['lies on it', { x: 0, y: 0 }],
  ['is seen there', { isLost: true }]
])('keeps a notice beyond its time for as long as the pointer %s', async (_, away) => {
  notify('a', { autoDismissMs: 20_000 })
  await shown()
  const { x, y } = windows[0]!.bounds
  Object.assign(pointer, { x: x + 10, y: y + 10 })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await shown()).toEqual(['a'])
  Object.assign(pointer, away)
  await vi.advanceTimersByTimeAsync(1000)
  expect(await shown()).toEqual([])
})

it.each([
  ['where the pointer is', { x: 2000 }, { x: 0 }, 1440],
  ['where the main window stands, when the pointer is lost', { x: 0, isLost: true }, { x: 2000 }, 1440],
  ['on the primary display, when neither is in sight', { x: 2000, isLost: true }, undefined, 0]
])('opens a notice %s', async (_, at, mainWindowAt, left) => {
  Object.assign(pointer, at)
  if (mainWindowAt) mainWindow.setBounds(mainWindowAt)
  else setCurrentMainWindow(undefined)
  notify('a')
  await shown()
  expect(windows[0]!.bounds.x).toBe(left + (1440 - 464) / 2)
})

it('drops a repeat about one meeting, but not a notice with a key of its own', async () => {
  notify('warning', { entityId: 'meeting' })
  notify('repeat', { entityId: 'meeting' })
  notify('interrupted', { entityId: 'meeting', dedupKey: 'interrupted' })
  expect(await shown()).toEqual(['warning', 'interrupted'])
})

it('lets only the most urgent through a flood', async () => {
  for (let count = 0; count < 8; count++) notify(`quiet-${count}`, { priority: 3 })
  notify('ninth')
  notify('urgent', { priority: 0 })
  expect(await shown()).toEqual(['urgent'])
})

it('shows what the main window says itself only to whoever looks elsewhere', async () => {
  mainWindow.isFocused = true
  notify('seen', { isOnPage: true })
  notify('news')
  expect(await shown()).toEqual(['news'])
  mainWindow.isFocused = false
  notify('unseen', { isOnPage: true })
  expect(await shown()).toEqual(['news', 'unseen'])
  mainWindow.emit('focus')
  await vi.advanceTimersByTimeAsync(1000)
  expect(await shown()).toEqual(['news'])
})

it.each([
  ['lies open beside the call', { x: 0, isUncovered: true }, []],
  ['may be covered', { x: 0, isUncovered: false }, ['unseen']],
  ['reaches beyond the display that the user is at', { x: 1000, isUncovered: true }, ['unseen']]
])('leaves to a main window that %s what it says itself: %o', async (_, { x, isUncovered }, expected) => {
  mainWindow.bounds = { x, y: 0, width: 700, height: 900 }
  mainWindow.isUncovered = async () => isUncovered
  const flash = vi.spyOn(mainWindow, 'flash')
  notify('unseen', { isOnPage: true })
  expect(await shown()).toEqual(expected)
  expect(flash).toHaveBeenCalledTimes(expected.length)
  expect(mainWindow.heard(IPC_CHANNELS.NOTIFICATION_RECEIVED)).toHaveLength(1)
})

it('never shows what is taken back at once', async () => {
  notify('quiet', { isOnPage: true })
  manager.dismissById('quiet')
  expect(await shown()).toEqual([])
})

it('hears a click only from the window of its notice', async () => {
  notify('a')
  notify('b')
  await shown()
  click(windows[1]!, 'a')
  click(mainWindow, 'a')
  expect(clicksTold()).toEqual([])
  click(windows[0]!, 'a')
  expect(clicksTold()).toHaveLength(1)
})

it('opens the link of a call at once and once, even when no main page comes to hear the click', async () => {
  vi.mocked(openUrl).mockClear()
  vi.mocked(tellMainPagePatiently).mockRejectedValueOnce(new Error('Renderer ready timeout'))
  const params = { meetingUrl: 'https://meet.google.com/abc-defg-hij' }
  notify('a', { category: 'meeting', actions: [{ id: 'join_and_record', label: '', type: 'navigate', target: '/m', params }] })
  await shown()
  click(windows[0]!, 'a', 'transcribe_on_desktop')
  expect(openUrl).toHaveBeenCalledOnce()
  click(windows[0]!, 'a', 'transcribe_on_desktop')
  await shown()
  expect(openUrl).toHaveBeenCalledOnce()
})

it.each([
  ['https://meet.google.com/abc-defg-hij', 1],
  ['file:///etc/passwd', 0]
])("records from a reminder's button, and opens its link %s %d times, without a second prompt", async (meetingUrl, times) => {
  vi.mocked(openUrl).mockClear()
  const suppressNextPrompt = vi.fn()
  manager.registerAdapter({ sourceId: 'meeting_detection', start() {}, stop() {}, isRunning: () => true, suppressNextPrompt })
  const params = { meetingId: 'm', meetingUrl, variant: 'scheduled_meeting' }
  notify('reminder', { category: 'meeting', actions: [{ id: 'join_and_record', label: '', type: 'navigate', target: '/m', params }] })
  await shown()
  click(windows[0]!, 'reminder', 'transcribe_on_desktop')
  expect(await shown()).toEqual([])
  expect(clicksTold()).toMatchObject([{ action: { target: '/m', params: { meetingId: 'm', action: 'start_recording' } } }])
  expect(openUrl).toHaveBeenCalledTimes(times)
  expect(suppressNextPrompt).toHaveBeenCalledTimes(times)
})

it('sums up a group two minutes after its last member', async () => {
  for (const id of ['a', 'b', 'c', 'd', 'e']) {
    notify(id, { category: 'email', groupId: 'mail', priority: 3 })
    await vi.advanceTimersByTimeAsync(90_000)
  }
  await vi.advanceTimersByTimeAsync(30_000)
  expect(mainWindow.heard(IPC_CHANNELS.NOTIFICATION_RECEIVED)).toMatchObject([{ title: '5 new emails', body: 'a, b, c and 2 more' }])
})
