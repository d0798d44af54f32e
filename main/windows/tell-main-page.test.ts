/*
 * Plays the main window's page with a `FakeWindow` and checks when a message reaches it: at once,
 * after `renderer:ready`, a second time, or not at all. Two pieces of state steer each case: the
 * mocked `isRendererReady` flag, read before and after the window is shown, and the stored
 * session, compared before a late message goes out. Time is faked, so waits of ten seconds or an
 * hour pass at once.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { setCurrentMainWindow } from '../core/main-window/current-main-window.ts'
import { showMainWindow } from '../core/main-window/main-window.ts'
import { clearStoredSession, storeSession } from '../core/session/stored-session.ts'
import { tellMainPage, tellMainPagePatiently } from './tell-main-page.ts'
import { FakeWindow } from './test-support/fake-window.ts'

/**
 * Hoisted because `vi.mock` runs its factories before the imports; a plain constant would not
 * exist yet when the mock asks for it.
 */
const recordingService = vi.hoisted(() => ({ isRendererReady: false }))
vi.mock('../recording/recording-service.ts', () => ({ recordingService }))
vi.mock('../core/main-window/main-window.ts', () => ({ showMainWindow: vi.fn(async () => {}) }))

app.setPath('userData', mkdtempSync(join(tmpdir(), 'tell-')))
const CREATE_NOTE = 'recording-nub:create-note'
let window: FakeWindow

beforeEach(() => {
  vi.useFakeTimers()
  recordingService.isRendererReady = false
  setCurrentMainWindow((window = new FakeWindow()) as never)
})
afterEach(() => void vi.useRealTimers())

it('waits for a page that does not listen yet, and not for one that does', async () => {
  const told = tellMainPage(CREATE_NOTE)
  await vi.advanceTimersByTimeAsync(9000)
  expect(window.heard(CREATE_NOTE)).toHaveLength(0)
  recordingService.isRendererReady = true
  window.says('renderer:ready')
  await told
  await tellMainPage(CREATE_NOTE)
  expect(window.heard(CREATE_NOTE)).toHaveLength(2)
})

// The count is taken inside `showMainWindow`, so the first 1 proves the order and the second that
// nothing is sent again afterwards.
it('tells a page that listens before its window is there to be typed into', async () => {
  recordingService.isRendererReady = true
  let toldBefore = 0
  vi.mocked(showMainWindow).mockImplementationOnce(async () => void (toldBefore = window.heard(CREATE_NOTE).length))
  await tellMainPage(CREATE_NOTE)
  expect([toldBefore, window.heard(CREATE_NOTE).length]).toEqual([1, 1])
})

it('tells the page anew that takes the place of one that was told', async () => {
  recordingService.isRendererReady = true
  // The flag drops while the window is being shown, as after a reload, so the message sent before
  // counts for nothing.
  vi.mocked(showMainWindow).mockImplementationOnce(async () => void (recordingService.isRendererReady = false))
  const told = tellMainPage(CREATE_NOTE)
  await vi.advanceTimersByTimeAsync(1000)
  expect(window.heard(CREATE_NOTE)).toHaveLength(1)
  window.says('renderer:ready')
  await told
  expect(window.heard(CREATE_NOTE)).toHaveLength(2)
})

it.each([
  ['ann', 'acme', 1],
  ['ben', 'acme', 0],
  ['ann', 'other', 0]
])('tells a page to which %s of %s has signed in an hour later what Ann of Acme still wanted %i times', async (userId, orgId, count) => {
  storeSession({ token: 't', userId: 'ann', orgId: 'acme', userEmail: '' })
  // This patience never calls `giveUp`, so the wait outlasts the ten seconds that `tellMainPage`
  // allows.
  const told = tellMainPagePatiently(() => () => {}, CREATE_NOTE)
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  storeSession({ token: 't', userId, orgId, userEmail: '' })
  window.says('renderer:ready')
  await told
  clearStoredSession()
  expect(window.heard(CREATE_NOTE)).toHaveLength(count)
})

it('gives up after ten seconds', async () => {
  // The `catch` is attached before the clock moves, or the rejection would be unhandled at the
  // moment it happens.
  const told = tellMainPage(CREATE_NOTE).catch(String)
  await vi.advanceTimersByTimeAsync(10_000)
  window.says('renderer:ready')
  expect(await told).toContain('Renderer ready timeout')
  expect(window.heard(CREATE_NOTE)).toEqual([])
})
