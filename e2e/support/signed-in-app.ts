import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend, type Backend } from '../../backend/start-backend.ts'
import { addressesOf } from './environment-of.ts'
import { openHomePage } from './open-home-page.ts'
import { RunningApp } from './running-app.ts'
import { signedInHome } from './signed-in-home.ts'

/** One app for all tests of a file, with a backend and a sound server of its own. Its user is signed in and looks at the home page. */
export async function startSignedInApp(): Promise<{ backend: Backend; sound: VirtualSound; page: Page }> {
  const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
  const app = new RunningApp({ home: signedInHome(backend), environment: { ...addressesOf(backend), ...sound.environment } })
  afterAll(async () => {
    await app.quit()
    await Promise.all([backend.close(), sound.stop()])
  })
  const page = await app.mainPage()
  await openHomePage(page)
  return { backend, sound, page }
}
