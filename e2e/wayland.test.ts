import { expect, it, onTestFinished } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { windowTitles } from './support/desktop.ts'
import { addressesOf } from './support/environment-of.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import './support/wayland-display.ts'

it('opens its window', async () => {
  const backend = await startBackend()
  const app = new RunningApp({ home: signedInHome(backend), environment: addressesOf(backend) })
  onTestFinished(async () => {
    await app.quit()
    await backend.close()
  })
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'New note' }).first().waitFor()
  expect(windowTitles()).toEqual([expect.stringContaining('Kiroa Desktop')])
})
