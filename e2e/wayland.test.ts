import { expect, it, onTestFinished } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { closeWindow, windowTitles } from './support/desktop.ts'
import { addressesOf } from './support/environment-of.ts'
import { floatingBounds, NUB, pointAt } from './support/floating-windows.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { pointer } from './support/wayland-display.ts'

it('opens its window, and what the pointer has opened or held goes when it leaves for the rest of the desktop', async () => {
  const backend = await startBackend()
  const app = new RunningApp({ home: signedInHome(backend), environment: addressesOf(backend) })
  onTestFinished(async () => {
    await app.quit()
    await backend.close()
  })
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'New note' }).first().click()
  await recordSoundOnly(page)
  expect(windowTitles()).toEqual([expect.stringContaining('Kiroa Desktop')])
  closeWindow('Kiroa Desktop')

  const nub = await app.smallPage('recording-nub')
  const transcript = () => floatingBounds('Kiroa live transcript')
  const move = pointer.move.bind(pointer)
  await pointAt(NUB, nub.getByRole('img', { name: 'Recording live' }), move)
  const text = await app.smallPage('recording-nub-transcript')
  await pointAt('Kiroa live transcript', text.getByRole('button', { name: 'Open full' }), move)
  await move({ x: 300, y: 500 })
  await expect.poll(transcript).toBeUndefined()
})
