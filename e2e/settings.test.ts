/*
 * Runs the app against a local backend and a virtual sound system, once per platform edition, and
 * takes one user from changing settings through a restart to a recorded call and its diagnostics.
 * It is a single sequence: what is chosen in the first run is what the second is checked against,
 * so the steps cannot be reordered freely. Backend, sound and home directory outlive the restart,
 * while `app` and `page` are replaced by it. At the end, everything the backend received is
 * searched for words, names and titles from the meeting and the records. The helpers wait for what
 * they bring about, so callers can go on at once.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend, type Backend } from '../backend/start-backend.ts'
import { environmentOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

/**
 * Two pieces of this sentence, 'the contract' and 'Monday', are among the secrets looked for at
 * the end, so a change here needs one there too.
 */
const SPOKEN = 'I will send you the contract on Monday morning.'

/**
 * Without `exact`, Playwright accepts any name that contains the text, and 'Stop' could match a
 * longer one.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function openSettings(page: Page, name: string): Promise<void> {
  // Changing the hash alone does not reload the page. Where a settings page is open already, its
  // links are there and this is skipped.
  if (!page.url().includes('#/settings/')) await page.evaluate(() => void (location.hash = '/settings/general'))
  await page.getByRole('link', { name }).click()
  await page.getByRole('heading', { name, level: 1 }).waitFor()
}

async function choose(page: Page, select: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: select }).click()
  await page.getByRole('option', { name: option }).click()
}

/**
 * Takes the ids from the search list itself, so that a setting added to the list is looked for
 * without a change here.
 */
async function findEverySetting(page: Page): Promise<void> {
  await button(page, 'Search settings').click()
  await page.getByRole('option', { name: 'Replay onboarding' }).waitFor()
  // `evaluateAll` reads the options there are at that moment and does not wait, hence the wait for
  // one of them before it.
  const ids = await page.getByRole('option').evaluateAll((options) => options.map((option) => option.getAttribute('data-value')))
  await page.keyboard.press('Escape')
  for (const id of ids) {
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await button(page, 'Search settings').click()
    await page.locator(`[data-value="${id}"]`).click()
    // Until a Mac is connected, the settings of its text sync lead to the setup.
    if (id!.startsWith('imessage')) {
      // The connection setting itself is there before the setup; its siblings show the setup
      // button in their place.
      await (id === 'imessageConnection' ? page.locator(`#${id}`) : button(page, 'Start setup')).waitFor()
      continue
    }
    // A setting counts as found once it holds a control or, failing that, a text such as 'Enabled'
    // or '0.5×'. Several may match, and `waitFor` fails on more than one element, so the first is
    // taken.
    await page
      .locator(`#${id}`)
      .locator('button, input, [role=slider]')
      .or(page.locator(`#${id}`).getByText(/Enabled|×/))
      .first()
      .waitFor()
  }
}

/** How loud a steady tone in the room is in the recording, as a fraction of full scale. */
async function recordedPeak(page: Page, sound: VirtualSound, tone: string): Promise<number> {
  // The handle leaves the readings and the `stop` function in the page, as a function cannot be
  // handed over to the test.
  const listening = await page.evaluateHandle(() => {
    const readings: number[] = []
    return { readings, stop: window.desktopBridge.recording.onAudioLevel(({ peakLevel }) => void readings.push(peakLevel)) }
  })
  await sound.play(tone, 'room')
  // Stops listening first, then takes the loudest reading. With no reading at all the maximum is
  // -Infinity, which matches no expected level, so a polling caller tries again.
  const meter = await listening.evaluate(({ readings, stop }) => (stop(), Math.max(...readings)))
  // Turns the meter's 0 to 1 into 0.006 to 0.126 of full scale: a reading of 0.075 gives 0.006 +
  // 0.009 = 0.015.
  return 0.006 + meter * 0.12
}

/** Every name and title that the backend knows, those of the user and their company too. */
function namesAndTitles({ records }: Backend): string[] {
  const people = [...records.of('contact').all(), ...records.of('user').all()]
  return [
    ...people.flatMap(({ first_name, last_name }) => [first_name, last_name]),
    ...[...records.of('account').all(), ...records.of('organization').all()].map(({ display_name }) => display_name),
    ...records
      .of('meeting')
      .all()
      .map(({ title }) => title)
  ].filter((name) => typeof name === 'string')
}

it.each(['win32', 'darwin'])('keeps every setting over a restart, heeds it, and shows the recording from inside (%s)', async (edition) => {
  const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
  // Vitest runs these callbacks in reverse order, so an app started later quits before the backend
  // and the sound it uses go away.
  onTestFinished(async () => {
    await Promise.all([backend.close(), sound.stop()])
  })
  await fetch(`${backend.origin}/development/feature-flags`, {
    method: 'PATCH',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ internal_diagnostics_overlay: true })
  })
  const home = signedInHome(backend)
  // Both runs get the same home, which is how the second one can find the settings of the first.
  const start = async () => {
    const app = new RunningApp({ home, environment: { ...environmentOf(backend), ...sound.environment, KIROA_HOST_PLATFORM: edition } })
    onTestFinished(async () => {
      await app.quit()
    })
    const page = await app.mainPage()
    await openHomePage(page)
    return { app, page }
  }
  let { app, page } = await start()

  // Finds and changes the settings.
  await openSettings(page, 'Notifications')
  await findEverySetting(page)
  await choose(page, 'Transcription language', 'English (best quality)')
  await choose(page, 'Path', 'Gateway + ElevenLabs')
  await openSettings(page, 'Notifications')
  await page.getByRole('switch', { name: 'Show meeting detection prompt' }).click()
  await page.getByRole('switch', { name: 'Show meeting detection prompt', checked: false }).waitFor()
  await openSettings(page, 'Recording')
  // Home moves the slider to its lowest value, which the second run shows as 0.5×.
  await page.getByRole('slider', { name: 'Recording volume' }).press('Home')
  const word = page.getByRole('textbox', { name: 'Word or phrase' })
  await word.fill('Zyxel 2')
  // Puts the field at the lower edge of the view, so a message below it begins out of sight and
  // has to be brought into view.
  await word.evaluate((field) => field.scrollIntoView({ block: 'end' }))
  await page.keyboard.press('Enter')
  const refusal = page.getByText('Use letters and spaces only.')
  await expect.poll(() => refusal.evaluate((text) => text.getBoundingClientRect().bottom <= innerHeight)).toBe(true)
  await word.fill(' Zyxel Nord ')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Delete Zyxel Nord', disabled: false }).waitFor()
  expect(await app.quit()).toBe(0)

  // A call begins, and nobody offers to take notes until that is switched on again.
  ;({ app, page } = await start())
  // The call is on before the prompt is allowed, so switching the prompt on has to take up a call
  // already running.
  const leaveCall = await sound.runApp('zoom', 'records', 'microphone')
  onTestFinished(leaveCall)
  await openSettings(page, 'Recording')
  await page.getByText('0.5×').waitFor()
  // That no prompt was scheduled means something only after the app has noticed the call, so its
  // output must name zoom first.
  await eventually(() => /(apps capturing: |bundleIds=)\S*zoom/i.test(app.output))
  await openSettings(page, 'Notifications')
  expect(app.output).not.toContain('Scheduling meeting prompt')
  await page.getByRole('switch', { name: 'Show meeting detection prompt', checked: false }).click()
  await app.says('Notification received: meeting-detected-')
  await button(page, 'Back to Kiroa').click()

  // The recording starts with the words and the choices.
  await button(page, 'Start now').first().click()
  await button(page, 'Stop').waitFor()
  const title = await page.getByRole('heading', { level: 1 }).innerText()
  const startFrame = await eventually(() => backend.gateway.lastStart)
  expect(startFrame).toMatchObject({ provider: 'elevenlabs', language_mode: 'single', language_code: 'en' })
  expect(startFrame.vocabulary).toContain('Zyxel Nord')

  // The diagnostics follow it.
  const dot = button(page, 'Transcription diagnostics, gateway transport')
  await dot.click()
  const panel = page.getByRole('dialog', { name: 'Internal diagnostics' })
  // A volume of 0.5 is 20 · log10(0.5), about -6.0 dB. No finals may be counted yet, so those
  // found later come from the sentence spoken below.
  for (const row of [
    `stream_id: ${startFrame.stream_id}`,
    'Provider: pocketsphinx',
    'gain (dB): -6.0 dB',
    'system audio flowing: yes',
    /^finals: 0$/
  ])
    await panel.getByText(row).waitFor()
  await sound.say(SPOKEN, 'room')
  for (const row of [/^finals: [1-9]/, /^attached: [1-9]/, 'enqueued vs attached: agree']) await panel.getByText(row).waitFor()
  const shown = await panel.innerText()
  await button(page, 'Close diagnostics').click()

  // The volume is the one that was kept, and follows the slider at once.
  const tone = join(home, 'tone.wav')
  execFileSync('sox', ['-n', '-r', '16000', '-b', '16', tone, 'synth', '1.5', 'sine', '440', 'vol', '0.03'])
  // Two digits allow a deviation of just under 0.005 around 0.015. Each poll plays the tone again.
  await expect.poll(() => recordedPeak(page, sound, tone)).toBeCloseTo(0.5 * 0.03, 2)
  await openSettings(page, 'Recording')
  await page.getByRole('slider', { name: 'Recording volume' }).press('End')
  await expect.poll(() => recordedPeak(page, sound, tone)).toBeCloseTo(3 * 0.03, 2)
  await button(page, 'Back to Kiroa').click()

  // Its figures reach the outside services, and nothing else of it does.
  await button(page, 'Stop').click()
  await button(page, 'Generate notes').click()
  await button(page, 'Transcription diagnostics, ended capture').waitFor()
  const { events, monitoring, errorReports, logs } = backend.received
  const reported = (step: string) => events.filter(({ event }) => event === `transcription_client_capture_${step}`)
  const { properties } = await eventually(() => reported('completed')[0])
  // Checked after the completion has arrived, when a second start or a failure during the capture
  // would show in the counts.
  expect(['started', 'ready', 'failed'].map((step) => reported(step).length)).toEqual([1, 1, 0])
  // ElevenLabs was asked for, but pocketsphinx did the work, so the preference counts as not
  // honoured.
  expect(properties).toMatchObject({ completion_reason: 'finalized', cohort_provider: 'pocketsphinx', preference_honored: 'false' })
  for (const figure of ['frames_sent', 'final_count', 'persistence_attached_http_success_count'])
    expect(properties[figure]).toBeGreaterThan(0)
  await page.evaluate(() => reportError(new Error('A failure in the meeting')))
  await eventually(() => JSON.stringify(errorReports).includes('A failure in the meeting'))
  // Monitoring sends what it has when the page goes.
  await page.reload()
  await eventually(() => JSON.stringify(monitoring).includes('kiroa.transcription.client.first_final_latency_ms'))

  await openSettings(page, 'Developer tools')
  await button(page, 'Replay onboarding').click()
  await button(page, 'Continue').waitFor()
  expect(await app.quit()).toBe(0)

  // The services know the user by their e-mail address. That is all they know of anybody, clicks and error trails included.
  const ownAddress = `"email":"${backend.records.of('user').all()[0]!.email}"`
  // Takes out the address just where it is the value of `email`. Anywhere else it stays and is
  // searched like other text.
  const told = JSON.stringify([events, monitoring, errorReports, logs, shown]).replaceAll(ownAddress, '')
  // Reduces text to lower-case words between single spaces: 'Monday morning.' becomes ' monday
  // morning '. The outer spaces make whole words match, so 'Ann' is not found in 'annual'.
  const inWords = (text: string) =>
    ` ${text
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim()} `
  const wordsTold = inWords(told)
  // Shows that clicks and trails did arrive; with nothing received, the search for secrets would
  // pass without proving anything.
  for (const sent of ['$autocapture', 'Masked Element', 'Recording stopped']) expect(told).toContain(sent)
  const secrets = ['the contract', 'Monday', title, 'Zyxel', ...namesAndTitles(backend)]
  expect(secrets.filter((secret) => wordsTold.includes(inWords(secret)))).toEqual([])
  expect(told.includes('csp_violation')).toBe(false)
  // The panel displays the stream id, so this cannot be asked of `told`, which includes the
  // panel's text.
  expect(JSON.stringify([events, monitoring])).not.toContain(startFrame.stream_id)
})
