/*
 * Drives the running app on a Wayland display by moving a real pointer over its floating windows,
 * and checks that they close once the pointer has gone. One app and one backend serve both tests,
 * and the tests depend on their order: the first closes the main window, and the second goes on
 * without it, though the page behind that window still takes clicks.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { closeWindow, windowTitles } from './support/desktop.ts'
import { addressesOf } from './support/environment-of.ts'
import { floatingBounds, NUB, pointAt, pointOnceAt } from './support/floating-windows.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { pointer, sound } from './support/wayland-display.ts'

const backend = await startBackend()
const app = new RunningApp({ home: signedInHome(backend), environment: addressesOf(backend) })
afterAll(async () => {
  // The app quits first, so that it never runs without its backend.
  await app.quit()
  await backend.close()
})

/** Where no window for X11 is, so that those hear nothing of the pointer. */
const ELSEWHERE = { x: 300, y: 700 }
/**
 * Bound to its object, because it is handed on as a plain function and would lose its `this`.
 */
const move = pointer.move.bind(pointer)
let page: Page

beforeAll(async () => {
  page = await app.mainPage()
  await page.getByRole('button', { name: 'New note' }).first().waitFor()
})

it("opens its window, and lets a call's notice go in its time after the pointer has been there", async () => {
  expect(windowTitles()).toEqual([expect.stringContaining('Kiroa Desktop')])
  closeWindow('Kiroa Desktop')
  const endCall = await sound.runApp('zoom', 'records', 'microphone')
  const card = await app.smallPage('notification')
  await pointAt('Notification', card.getByRole('button', { name: 'Take notes' }), move)
  await move(ELSEWHERE)
  await expect.poll(() => app.output).toContain('reason: auto_dismiss')
  // The call ends only after the notice has gone, so it was the notice's own time that ran out and
  // not the end of the call that took it away.
  endCall()
})

it('closes the live transcript beside the nub once the pointer has left it', async () => {
  await page.getByRole('button', { name: 'New note' }).first().click()
  // The main window is still closed, so this is asked beside the nub.
  const picker = await app.smallPage('recording-nub-source-picker')
  await expect.poll(() => floatingBounds('Choose what to record')).toBeDefined()
  await picker.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => floatingBounds('Choose what to record')).toBeUndefined()
  const nub = await app.smallPage('recording-nub')
  const pointAtNub = () => pointAt(NUB, nub.getByRole('img', { name: 'Recording live' }), move)
  await pointAtNub()
  const transcript = await app.smallPage('recording-nub-transcript')
  // It closes again when a busy machine takes too long over the way to it.
  await eventually(async () => {
    await pointAtNub()
    return await pointOnceAt('Kiroa live transcript', transcript.getByRole('button', { name: 'Open full' }), move)
  })
  // Leaving the transcript for a far place is what must close it; until then the pointer rests on
  // its button.
  await move(ELSEWHERE)
  await expect.poll(() => floatingBounds('Kiroa live transcript')).toBeUndefined()
})
