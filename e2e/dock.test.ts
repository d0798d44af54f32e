/*
 * Plays spoken sentences to a signed-in app and follows them from the recording to the transcript
 * on the page, the saved records and the notes. One app, started before the tests run, serves them
 * both. `shows` looks at the page and `hasSaved` at the backend's records, so speech can be
 * followed while another page is open.
 */
import { expect, it } from 'vitest'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { openHomePage } from './support/open-home-page.ts'
import { addLongTalk, openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'
import { reads } from './support/spoken-text.ts'

const OWN = 'I will send you the contract on Monday morning.'
const FAR = 'We would like to see the price for twenty people.'
const LATER = 'Can you tell me more about the security of your product?'

const { backend, sound, page } = await startSignedInApp()

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const dockButton = (name: string) => page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
const transcript = () => page.getByRole('group', { name: 'Transcript' })
const lines = () => transcript().locator('[aria-expanded]')
/**
 * A sentence has to be found within one line; pieces of it spread over two lines do not count.
 */
const shows = (spoken: string) => eventually(async () => (await lines().allTextContents()).some((line) => reads(line, spoken)))
const hasSaved = (meetingId: string, spoken: string) =>
  eventually(() => transcriptOf(backend.records, meetingId).some(({ text }) => reads(text, spoken)))

async function record(action: 'Start recording' | 'Resume'): Promise<void> {
  await dockButton(action).click()
  await dockButton('Stop').waitFor()
  // The Stop button says nothing about sound. Without this wait the first words spoken could be
  // lost; while there is no `audioCapture` the result is undefined and the wait goes on.
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
}

const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)

it('takes a meeting from its start to its notes', async () => {
  const meetingId = planMeeting(backend, 'Tidewell: prices')
  await openMeeting(page, meetingId)
  await record('Start recording')
  await button('Expand recording widget').click()
  // Both voices speak at once, one in the room and one through the speakers, and neither may be
  // lost.
  await Promise.all([sound.say(OWN, 'room'), sound.say(FAR, 'speakers', 'kal16')])
  await Promise.all([shows(OWN), shows(FAR), hasSaved(meetingId, OWN), hasSaved(meetingId, FAR)])
  expect(await transcript().getByText('You', { exact: true }).count()).toBeGreaterThan(0)
  expect(await button('Generate notes').count()).toBe(0)

  await page.keyboard.press('Control+f')
  await page.keyboard.type('contract')
  // Of the two sentences only OWN contains the word, so one mark and one line remain.
  expect(await lines().locator('mark').allTextContents()).toEqual(['contract'])
  expect(await lines().count()).toBe(1)
  await page.keyboard.press('Escape')
  await shows(FAR)

  await dockButton('Stop').click()
  await button('Generate notes').waitFor()
  expect(await isRecording()).toBe(false)

  // What is said while another page is open is there when the user comes back.
  await record('Resume')
  await openHomePage(page)
  await button('Stop recording: Tidewell: prices').waitFor()
  await sound.say(LATER, 'speakers')
  // The transcript is not on the page here, so the records have to show that recording goes on.
  await hasSaved(meetingId, LATER)
  await button('Return to recording: Tidewell: prices').click()
  await button('Expand recording widget').click()
  await Promise.all([shows(OWN), shows(LATER)])
  // A pattern, so a button for any meeting title would count.
  expect(await button(/^Return to recording/).count()).toBe(0)

  await openHomePage(page)
  await button('Stop recording: Tidewell: prices').click()
  await eventually(async () => !(await isRecording()))
  await openMeeting(page, meetingId)
  await shows(LATER)
  // The transcript is still open. A person's click takes a moment, in which the button has to stay where it is.
  await button('Generate notes').click({ delay: 200 })
  await eventually(() => backend.records.of('meeting').get(meetingId)?.meeting_status === 'completed')
  await dockButton('Resume').waitFor()
  expect(await button('Generate notes').count()).toBe(0)
})

it('leaves a reader of a long transcript in place, and stops one recording for the next', async () => {
  const [long, next] = [planMeeting(backend, 'A long day'), planMeeting(backend, 'The next call')]
  addLongTalk(backend, long, 4800)
  await openMeeting(page, long)
  await record('Start recording')
  await button('Expand recording widget').click()
  // Puts the pointer over the transcript, since the wheel scrolls what lies under it.
  await transcript().getByText('This is point 4800.').hover()
  await page.mouse.wheel(0, -20_000)
  await button('Scroll to latest').waitFor()

  await sound.say(OWN, 'room')
  await hasSaved(long, OWN)
  // Text and box together: a line that moves, or another line that takes its place, changes the
  // result.
  const place = async () => [await lines().nth(10).textContent(), await lines().nth(10).boundingBox()]
  const before = await place()
  await sound.say(LATER, 'speakers')
  await hasSaved(long, LATER)
  expect(await place()).toEqual(before)
  await button('Scroll to latest').click()
  await shows(LATER)
  await button('Scroll to latest').waitFor({ state: 'detached' })

  await openMeeting(page, next)
  await record('Start recording')
  // `record` learns that sound is flowing but not for which meeting, so the change from the long
  // one has to be checked here.
  await eventually(() => page.evaluate(async (id) => (await window.desktopBridge.recording.getState()).currentMeetingId === id, next))
  await openMeeting(page, long)
  await dockButton('Resume').waitFor()
  await button('Return to recording: The next call').waitFor()
})
