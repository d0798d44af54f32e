/*
 * Puts a cable between the app and its backend that can go dead and come back, and checks that
 * words typed in the meantime are neither lost nor sent twice. The app is started once for both
 * tests, and the second uses the meeting that the first one has opened. In each, what is needed
 * from the network is waited for before the cable goes dead.
 */
import { afterAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { NetworkCable } from './support/network-cable.ts'
import { openHomePage } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
const cable = await NetworkCable.to(backend)
/**
 * Web pages and the realtime connection both go through the cable, the latter given as a host
 * without a scheme, so going dead cuts them off together.
 */
const app = new RunningApp({
  home: signedInHome(backend),
  environment: { KIROA_WEBAPP_URL: cable.origin, KIROA_REALTIME_HOST: new URL(cable.origin).host, ...sound.environment }
})
afterAll(async () => {
  await app.quit()
  cable.pullOut()
  await Promise.all([backend.close(), sound.stop()])
})
const page = await app.mainPage()
await openHomePage(page)

it('shows what is typed for a calendar’s meeting that gets no answer, and has it in the note afterwards', async () => {
  const start = page.getByRole('button', { name: 'Start now', exact: true }).first()
  await start.waitFor()
  // The notice has to be on screen before the network goes, or there would be none to dismiss when
  // the recording starts.
  await sound.runApp('zoom', 'records', 'microphone')
  await app.says('Notification window shown: meeting-detected')
  cable.goDead()
  await start.click()
  // What is being recorded needs no offer to do so.
  await app.says('reason: entity_dismissed')
  // The text is in the document but hidden, as the check further down confirms; waiting for it to
  // be visible would never end.
  await page.getByText('Loading meeting').waitFor({ state: 'attached' })
  // Typed without a click, so the keyboard must already be in the provisional note.
  await page.keyboard.type('They plan the shifts\non paper.')
  const words = page.getByRole('main').getByRole('textbox', { name: 'Note', exact: true })
  expect(await words.inputValue()).toBe('They plan the shifts\non paper.')
  // Two lines of it.
  expect((await words.boundingBox())!.height).toBeGreaterThan(40)
  expect(await page.getByText('Loading meeting').isVisible()).toBe(false)

  cable.comeBack()
  // The editor may part the two lines in its own way, so any white space between them will do.
  // Nothing may follow the words, which rules out a second copy after them.
  await expect.poll(() => page.locator('.ProseMirror:visible').innerText()).toMatch(/They plan the shifts\s+on paper\.\s*$/)
})

it('sends a question on Enter that the meeting’s assistant, first opened without a network, could not take', async () => {
  const composer = page.getByPlaceholder('Ask me about this meeting')
  await composer.waitFor()
  cable.goDead()
  await composer.click()
  await composer.fill('Who decides?')
  await composer.press('Enter')
  await page.getByText("Couldn't load this conversation.").waitFor()
  // The question that could not be sent has to be in the composer still, so that the second Enter
  // sends it without typing it again.
  await expect.poll(() => composer.inputValue()).toBe('Who decides?')
  cable.comeBack()
  await composer.press('Enter')
  await page.getByTestId('dock-shell').getByText('Who decides?', { exact: true }).waitFor()
  await expect.poll(() => composer.inputValue()).toBe('')
})
