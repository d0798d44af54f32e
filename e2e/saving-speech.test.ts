/*
 * Checks that each sentence the gateway has transcribed ends up in the backend once and in order,
 * even if saving it fails at first. A spy on the gateway's connections gives the expected texts,
 * and the backend's records give the saved ones. The tests make saving fail, let something happen
 * to the app, and compare both lists once the backend is well again. Home, app and page are module
 * variables that each test and each restart replaces, so helpers work with the current ones and
 * tests must run one after another.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeEach, expect, it, onTestFailed, onTestFinished, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { Connection } from '../backend/gateway/connection.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { maySudo } from '../backend/test-support/may-sudo.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp, userDataIn } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))

const environment = { ...addressesOf(backend), ...sound.environment }
/**
 * Spying on the prototype covers the connections of all recordings and app runs. The real `send`
 * still runs, so the app gets its frames as usual.
 */
const gatewayFrames = vi.spyOn(Connection.prototype, 'send')

/** The finals that the gateway has given the app. */
const given = () =>
  gatewayFrames.mock.calls.flatMap(([frame]) => (frame.type === 'segment' && frame.is_final && frame.text ? [frame.text] : []))
const sessions = () => backend.records.of('local_session').all()
const meetingId = () => sessions().at(-1)!.meeting_id
const saved = () => transcriptOf(backend.records, meetingId())
/**
 * A function, because `home` changes with every test.
 */
const unsavedSpeech = () => join(userDataIn(home), 'unsaved-speech')

let home: string
let app: RunningApp
let page: Page

beforeEach(() => {
  home = signedInHome(backend)
  // Empties the recorded frames but leaves the spy in place. The backend's sessions are not
  // emptied: `sessions()` also returns those of earlier tests, and `meetingId()` takes the latest.
  gatewayFrames.mockClear()
})

async function startApp(): Promise<void> {
  app = new RunningApp({ home, environment })
  page = await app.mainPage()
  await openHomePage(page)
}

/** Answers when the microphone is heard. */
async function press(button: 'New note' | 'Resume'): Promise<void> {
  // A resumed recording starts from the meeting's own page, so the app is led there first. `void`
  // keeps the assignment's value from being sent back.
  if (button === 'Resume') await page.evaluate((id) => void (location.hash = `/meetings/${id}`), meetingId())
  await page.getByRole('button', { name: button, exact: true }).click()
  await eventually(() =>
    page.evaluate(async () => {
      const { recording } = window.desktopBridge
      // It hears before it has a connection that could break.
      return (await recording.getDiagnostics()).audioCapture?.systemAudio.flowing && (await recording.getState()).isRecording
    })
  )
}

/**
 * Says a sentence whose saving gets no answer, or this status for one. Once the app has tried, something else happens to it; then
 * the backend is well again.
 */
async function sayInTrouble(sentence: string, trouble: 'loss' | number, mishap?: () => Promise<unknown>): Promise<void> {
  backend.requestTrouble.misbehave({ _attach_text: trouble === 'loss' ? trouble : { status: trouble } })
  await sound.say(sentence, 'room')
  // Waits until a save has met the trouble. That also means the gateway has given this sentence,
  // so `allIsSaved` can count on it afterwards.
  await eventually(() => backend.requestTrouble.count > 0)
  // Runs while saving still fails, so the sentence is unsaved when the mishap strikes.
  await mishap?.()
  backend.requestTrouble.misbehave()
}

async function signInAgain(): Promise<void> {
  const browser = new DefaultBrowser(home, backend.origin)
  await page.getByRole('button', { name: 'Sign in via browser' }).click()
  await (await browser.tab(`${backend.origin}/desktop-auth`)).getByRole('link', { name: 'Open Kiroa' }).click()
  await eventually(() => !page.url().includes('/login'))
  await browser.close()
}

async function allIsSaved(): Promise<void> {
  // Compares numbers only, with what the gateway has given so far. After a plain `say`, wait for
  // the expected number of finals first, or this may answer before the new sentence counts.
  await eventually(() => saved().length >= given().length)
}

async function sessionsHaveEnded(): Promise<void> {
  await eventually(() => sessions().every(({ status }) => status === 'COMPLETED'))
}

it('saves every sentence once and in order, whatever breaks meanwhile', async () => {
  // Reads `app` only when the test fails, so it ends the latest run and not the first.
  onTestFailed(() => app.crash())
  await startApp()
  await press('New note')

  await sayInTrouble('I will send you the contract.', 503)
  await allIsSaved()

  // With a lost answer the app cannot know whether its sentence was stored. Trying again must not
  // store it twice, and the next sentence must not overtake it.
  await sayInTrouble('That is a very good question.', 'loss')
  await sound.say('We would like to see the price.', 'speakers')
  await eventually(() => given().length >= 3)
  await allIsSaved()

  await sayInTrouble('Can you tell me more?', 'loss', () => page.reload())
  await allIsSaved()

  await sayInTrouble('We have twenty people.', 'loss', async () => {
    const tools = await page.context().newCDPSession(page)
    // It never answers.
    tools.send('Page.crash').catch(() => undefined)
    // Waits until the app has noticed the dead page, before the backend gets well.
    await app.says('The main window page ended unexpectedly')
  })
  await allIsSaved()

  // Nothing in memory survives this, so the next run can only save the sentence from what the
  // first left in the home.
  await sayInTrouble('Please call me on Monday.', 'loss', () => app.crash())
  await startApp()
  await allIsSaved()
  await sessionsHaveEnded()

  await press('Resume')
  // An unsaved sentence must not keep the app from quitting properly; the next run saves it.
  await sayInTrouble('Security is very important.', 503, async () => expect(await app.quit()).toBe(0))
  await startApp()
  await allIsSaved()
  await sessionsHaveEnded()

  await press('Resume')
  await openHomePage(page)
  // Without a microphone the recording ends, and goes on by itself in the same meeting.
  const plugIn = await sound.unplugMicrophone()
  await page.getByText('It goes on by itself when a microphone is back.').waitFor()
  await plugIn()
  await page.getByText('Nothing was recorded for a while').waitFor()
  expect(await sound.isRecorded()).toBe(true)
  // The sign-in expires: the microphone closes, and the sentence and the recording wait for their user.
  const signIns = backend.records.of('desktop_sign_in')
  await sayInTrouble('Let us meet again next week.', 503, async () => signIns.all().forEach(({ id }) => signIns.delete(id)))
  await page.getByText('Your recording then goes on by itself.').waitFor()
  await eventually(async () => !(await sound.isRecorded()))
  // Shows that the sentence is really held back while nobody is signed in. Otherwise the save
  // after the new sign-in would prove nothing.
  expect(saved().length).toBeLessThan(given().length)
  await signInAgain()
  await allIsSaved()
  await eventually(() => sound.isRecorded())

  await openHomePage(page)
  await sayInTrouble('Thank you for your time.', 503, async () => {
    await page.getByRole('button', { name: 'Open account menu' }).click()
    await page.getByRole('menuitem', { name: 'Log out' }).click()
  })
  await eventually(() => page.url().includes('/login'))

  // Nine sentences were spoken. The lower limit keeps the next comparison from passing on two
  // lists that are empty or nearly so.
  expect(given().length).toBeGreaterThanOrEqual(8)
  expect(saved().map(({ text }) => text)).toEqual(given())
  // The five are the new note, the two resumed recordings, the one after the microphone came back
  // and the one after the new sign-in. The number holds only while no earlier test records on this
  // backend.
  expect(sessions().map(({ status }) => status)).toEqual(Array(5).fill('COMPLETED'))
  for (const session of sessions()) {
    const numbers = saved().flatMap(({ id, seq }) => (id.startsWith(session.id) ? [seq] : []))
    // Each session counts its own sentences from 1: three of them must read 1, 2, 3, so a gap, a
    // repetition or a wrong order fails.
    expect(numbers).toEqual(numbers.map((_, index) => index + 1))
  }
  await eventually(() => readdirSync(unsavedSpeech()).length === 0)
  expect(await app.quit()).toBe(0)
})

it('saves what the backend has refused, and what it has lost the session of', async () => {
  onTestFailed(() => app.crash())
  const isWaiting = () => page.getByText('1 sentence of', { exact: false }).isVisible()
  await startApp()
  await press('New note')
  // A refusal says nothing about the next minute.
  await sayInTrouble('I will send you the contract.', 403, () => eventually(isWaiting))
  // The backend is well by now, and the event tells the page that the network is back.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await allIsSaved()
  await sayInTrouble('That is a very good question.', 413, () => app.crash())
  // To a clock that is 40 days ahead, it was said 40 days ago.
  for (const name of readdirSync(unsavedSpeech())) {
    const kept = JSON.parse(readFileSync(join(unsavedSpeech(), name), 'utf8'))
    // 40 days are 3,456,000,000 ms. Only the start of the recording is moved; the rest of the kept
    // file stays as the app wrote it.
    kept.recording.startedAt -= 40 * 24 * 60 * 60_000
    writeFileSync(join(unsavedSpeech(), name), JSON.stringify(kept))
  }
  await startApp()
  await allIsSaved()

  await press('Resume')
  await sound.say('We would like to see the price.', 'room')
  // The count runs on across restarts, since the spy lives in the test's process: two sentences
  // came before this one.
  await eventually(() => given().length >= 3)
  await allIsSaved()
  // As when a backup takes the place of the backend: it knows the meeting, but not who records it.
  sessions().forEach(({ id, status }) => status === 'RECORDING' && backend.records.of('local_session').delete(id))
  await sound.say('Can you tell me more?', 'room')
  await sound.say('We have twenty people.', 'speakers')
  await eventually(() => given().length >= 5)
  await allIsSaved()
  await page.reload()
  await sound.say('Please call me on Monday.', 'room')
  await eventually(() => given().length >= 6)
  await allIsSaved()
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await sessionsHaveEnded()

  // What is said now comes after all that, also in the transcript.
  await press('Resume')
  await sound.say('Security is very important.', 'room')
  await eventually(() => given().length >= 7)
  await allIsSaved()
  expect(saved().map(({ text }) => text)).toEqual(given())
  await eventually(() => readdirSync(unsavedSpeech()).length === 0)
  expect(await app.quit()).toBe(0)
})

it('knows after a quit in mid-call whose words are whose, and that the summary lacks the last ones', async () => {
  onTestFailed(() => app.crash())
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await startApp()
  await press('New note')
  await sound.say('I will send you the contract.', 'room')
  await eventually(() => given().length >= 1)
  await button('Stop').click()
  await button('Create and copy public meeting link').waitFor()
  await button('Generate notes').click()
  await page.locator('.ProseMirror:visible').getByRole('heading').first().waitFor()

  await press('Resume')
  // Said after the notes were generated, so they cannot contain it. The page has to point that out
  // after the restart.
  await sound.say('Can you tell me more?', 'room')
  await eventually(() => given().length >= 2)
  expect(await app.quit()).toBe(0)
  // A colleague has recorded the meeting too, and their own voice goes by the same name.
  const [own] = saved()
  // Copies the first sentence with its time and speaker's name, and changes only the id, the text
  // and the user. Only the missing user can tell the two voices apart.
  backend.records.of('transcript_sentence').put({ ...own!, id: 'colleague', text: 'Leave the discount to me.', speaker_user_id: null })

  await startApp()
  await page.evaluate((id) => void (location.hash = `/meetings/${id}`), meetingId())
  await page.getByText('New transcript since your notes').waitFor()
  await button('Open transcripts').click()
  await page.getByText(given()[1]!, { exact: true }).waitFor()
  await button('Copy transcript').click()
  await button('Transcript copied').waitFor()
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  // Removes the bracketed prefix from each line, which leaves the speaker and the text. Both lists
  // are sorted below, as the copied sentence shares its time with the original.
  const quotes = copied.split('\n').map((line) => line.replace(/^\[.*?\] /, ''))
  expect(quotes.sort()).toEqual([...given().map((text) => `Mara Lindqvist: ${text}`), 'Speaker 1: Leave the discount to me.'].sort())
  expect(await app.quit()).toBe(0)
})

// Only root can give somebody a disk that is small enough to fill.
it.runIf(maySudo)('keeps what a full disk and the backend both refuse', async () => {
  onTestFailed(() => app.crash())
  mkdirSync(unsavedSpeech(), { recursive: true })
  // 64 KiB is little enough to fill at once, and the owner is set so that the app, which does not
  // run as root, can write there.
  const options = `size=64k,uid=${process.getuid!()}`
  execFileSync('sudo', ['-n', 'mount', '-t', 'tmpfs', '-o', options, 'tmpfs', unsavedSpeech()])
  // A lazy unmount also succeeds while something still has the folder open.
  onTestFinished(() => void execFileSync('sudo', ['-n', 'umount', '--lazy', unsavedSpeech()]))
  const filler = join(unsavedSpeech(), 'filler')
  // 100,000 bytes do not fit into 65,536, so the write fails and the part that did fit leaves the
  // disk full.
  expect(() => writeFileSync(filler, Buffer.alloc(100_000))).toThrow('ENOSPC')

  await startApp()
  await press('New note')
  await sayInTrouble('I will send you the contract.', 503, async () => {
    await page.getByText('This computer could not store all of it').waitFor()
    // Room on the disk alone must be enough for the app to store the sentence. The crash waits for
    // that file, because the backend still refuses and the next run has nothing else to save from.
    rmSync(filler)
    await eventually(() => readdirSync(unsavedSpeech()).some((name) => name.endsWith('.json')))
    await app.crash()
  })
  await startApp()
  await allIsSaved()
  expect(saved().map(({ text }) => text)).toEqual(given())
  expect(await app.quit()).toBe(0)
})
