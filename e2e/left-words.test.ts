/*
 * Runs the app twice on the same home, against a backend reached through a cable that can be
 * pulled out. The first run records a spoken sentence while cut off and is then crashed. The
 * second run starts with the network back, and the sentence must turn up in the backend's records
 * although nothing is being recorded any more.
 */
import { expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { NetworkCable } from './support/network-cable.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

it('writes down at the next start what was said without a network before the app crashed, with the microphone closed', async ({
  onTestFinished
}) => {
  const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
  const cable = await NetworkCable.to(backend)
  const home = signedInHome(backend)
  // Both addresses point at the cable and not at the backend, or pulling it out would cut nothing
  // off.
  const addresses = { KIROA_WEBAPP_URL: cable.origin, KIROA_REALTIME_HOST: new URL(cable.origin).host }
  const start = () => new RunningApp({ home, environment: { ...addresses, ...sound.environment } })
  const saved = () =>
    backend.records
      .of('local_session')
      .all()
      .flatMap(({ meeting_id }) => transcriptOf(backend.records, meeting_id))
  // Reassigned at the second start. The cleanup reads the variable when it runs, so it ends
  // whichever app came last.
  let app = start()
  onTestFinished(async () => {
    await app.crash()
    cable.pullOut()
    await Promise.all([backend.close(), sound.stop()])
  })

  const page = await app.mainPage()
  await openHomePage(page)
  cable.pullOut()
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await eventually(() => sound.isRecorded())
  await page.getByText('The recording has no connection yet').first().waitFor()
  const text = 'I will send you the contract on Monday morning.'
  await sound.say(text, 'room')
  await new Promise((resolve) => setTimeout(resolve, 4000))
  await app.crash()

  await cable.plugIn()
  app = start()
  await openHomePage(await app.mainPage())
  // An empty array is truthy, so it becomes undefined here to keep the wait going.
  const [first] = await eventually(() => (saved().length > 0 ? saved() : undefined))
  expect(first!.text).toSatisfy((written: string) => reads(written, text))
  expect(await sound.isRecorded()).toBe(false)
  await eventually(() =>
    backend.records
      .of('local_session')
      .all()
      .every(({ status }) => status !== 'RECORDING')
  )
  expect(await app.quit()).toBe(0)
})
