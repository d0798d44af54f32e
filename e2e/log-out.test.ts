/*
 * Takes the display away from an app that is recording and checks that it exits by itself with
 * code 0 and lets go of the microphone. A second app on the same home must then lead to the spoken
 * sentence being in the backend's records.
 */
import { expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { startVirtualDisplay } from '../scripts/virtual-display.mjs'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

it('ends with the display, and has kept what was said until then', async ({ onTestFinished }) => {
  const [backend, sound, display] = await Promise.all([startBackend(), VirtualSound.start(), startVirtualDisplay()])
  const home = signedInHome(backend)
  // What is passed in is spread last and so wins over the shared settings. The second start passes
  // nothing and therefore does not get the display that has been stopped.
  const start = (environment = {}) =>
    new RunningApp({ home, environment: { ...addressesOf(backend), ...sound.environment, ...environment } })
  const session = start(display.environment)
  onTestFinished(async () => {
    await session.crash()
    // A test that got through has already stopped the display, so this has to bear a second call.
    await display.stop()
    await Promise.all([backend.close(), sound.stop()])
  })

  const page = await session.mainPage()
  await openHomePage(page)
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
  const text = 'I will send you the contract on Monday morning.'
  await sound.say(text, 'room')
  await display.stop()
  expect(await session.exited).toBe(0)
  expect(await sound.isRecorded()).toBe(false)

  const next = start()
  await openHomePage(await next.mainPage())
  const saved = () =>
    backend.records
      .of('local_session')
      .all()
      .flatMap(({ meeting_id }) => transcriptOf(backend.records, meeting_id))
  // Looks through all sentences, since the one spoken need not come first.
  await eventually(() => saved().some((sentence) => reads(sentence.text, text)))
  expect(await next.quit()).toBe(0)
})
