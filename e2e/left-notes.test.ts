/*
 * Checks that words typed or spoken while the backend is out of reach get there later, once and
 * whole. Each test calls `setUp` for its own backend, virtual sound and network cable, cuts the
 * network or silences a request, and writes. Then it ends the app or leaves the page, lets the
 * answers through again and waits for the backend's records to hold the words. `start` can be
 * called again within a test: it uses the same home, so the next app finds what the last one left
 * there.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addEvent } from '../backend/team/calendar-events.ts'
import { crashOnceWritten } from './support/crash-once-written.ts'
import { NetworkCable } from './support/network-cable.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting } from './support/planned-meeting.ts'
import { PATIENCE_MS } from './support/patience.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const SPOKEN = 'I will send you the contract on Monday morning.'
const TYPED = 'Ask for the price'

/**
 * These are also the names of the methods that end the app, so `app[way]()` calls the right one.
 */
const ENDS = ['quit', 'crash'] as const

/** What an app needs whose network can be cut. `start` opens it on its home page. */
async function setUp() {
  const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
  const cable = await NetworkCable.to(backend)
  onTestFinished(async () => {
    cable.pullOut()
    await Promise.all([backend.close(), sound.stop()])
  })
  const home = signedInHome(backend)
  // Both addresses lead through the cable, so cutting it parts the app from the pages and from the
  // realtime host alike. The second is a bare host, without a scheme.
  const addresses = { KIROA_WEBAPP_URL: cable.origin, KIROA_REALTIME_HOST: new URL(cable.origin).host }
  async function start() {
    const app = new RunningApp({ home, environment: { ...addresses, ...sound.environment } })
    // Runs for each app that was started, also for one that the test has ended itself.
    onTestFinished(() => app.crash())
    const page = await app.mainPage()
    await openHomePage(page)
    return { app, page }
  }
  return { backend, sound, cable, start }
}

it.each(ENDS)('sends after a %s what was said and typed in a dead network, with the microphone closed, and lists it once', async (way) => {
  const { backend, sound, cable, start } = await setUp()
  let { app, page } = await start()
  const { records } = backend
  // Counted before anything is written, so that exactly one more at the end shows that the note
  // was not sent twice.
  const meetingCount = records.of('meeting').all().length
  cable.goDead()
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await page.locator('.ProseMirror:focus').waitFor()
  await page.keyboard.type(TYPED)
  // Words spoken before the microphone is open would be lost, so the speech waits for it.
  await eventually(() => sound.isRecorded())
  await sound.say(SPOKEN, 'room')
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await eventually(async () => !(await sound.isRecorded()))
  await app[way]()

  // The network is back before the second start. The semicolon that opens the next line keeps its
  // parenthesis from being read as a call on this one.
  cable.comeBack()
  ;({ app, page } = await start())
  const session = await eventually(() => records.of('local_session').find(({ status }) => status === 'COMPLETED'))
  await eventually(() => transcriptOf(records, session.meeting_id).length > 0)
  expect(transcriptOf(records, session.meeting_id)[0]!.text).toSatisfy((written: string) => reads(written, SPOKEN))
  await vi.waitFor(() => expect(noteAtBackend(backend, session.meeting_id)).toBe(TYPED), PATIENCE_MS)
  // Sending what was left must not open the microphone again.
  expect(await sound.isRecorded()).toBe(false)
  await page.getByTestId(`meeting-row-${session.meeting_id}`).waitFor()
  await page.getByText('On this device only').waitFor({ state: 'detached' })
  expect(records.of('meeting').all()).toHaveLength(meetingCount + 1)
})

it.each(ENDS)('shows after a %s what was typed for a calendar’s meeting without a connection, and has it in its note once', async (way) => {
  const { backend, cable, start } = await setUp()
  let { app, page } = await start()
  const startNow = page.getByRole('button', { name: 'Start now', exact: true }).first()
  await startNow.waitFor()
  cable.goDead()
  await startNow.click()
  await page.getByText('Loading meeting').waitFor({ state: 'attached' })
  await page.keyboard.type(`${TYPED}\n- Shifts`)
  const wordsAhead = () => page.getByRole('main').getByRole('textbox', { name: 'Note', exact: true }).inputValue()
  expect(await wordsAhead()).toBe(`${TYPED}\n- Shifts`)
  // The address is the one place where the test learns the id. The pattern takes hexadecimal
  // digits and dashes, and so stops at a question mark.
  const meetingId = /meetings\/([\da-f-]+)/.exec(page.url())![1]!
  // The note may hold a preparation already. It is kept here to check later that the typed words
  // were put after it and changed nothing in it.
  const prepared = noteAtBackend(backend, meetingId)
  await (way === 'quit' ? app.quit() : crashOnceWritten(app, page))

  cable.comeBack()
  // Troubles the list of meetings during the second start, so the typed words have to show without
  // waiting for it. The call without arguments further down ends this.
  backend.requestTrouble.misbehave({ 'meetings/_list': 'silence' })
  ;({ app, page } = await start())
  // As its row in the calendar does, which leads to the preparation.
  await openMeeting(page, `${meetingId}?tab=meeting-prep`)
  await expect.poll(wordsAhead).toBe(`${TYPED}\n- Shifts`)
  backend.requestTrouble.misbehave()
  const note = () => noteAtBackend(backend, meetingId)
  // Whether the dash became a list or stayed as text is left open: `- Shifts` and `Shifts` on the
  // next line both match. Nothing may follow.
  await vi.waitFor(() => expect(note()).toMatch(/Ask for the price\s+(- )?Shifts$/), PATIENCE_MS)
  const written = note()
  expect(written.slice(0, prepared.length)).toBe(prepared)

  // The note has the words already, and the device may not know that yet.
  await app.crash()
  ;({ app, page } = await start())
  await openMeeting(page, meetingId)
  await page.locator('.ProseMirror:visible').getByText('Shifts').waitFor()
  // Waits until the device has no draft left to send. A comparison before that could miss words
  // that are added a second time.
  await vi.waitFor(async () => expect(await page.evaluate(() => window.desktopBridge.noteDraft.listUnsent())).toEqual([]), PATIENCE_MS)
  expect(note()).toBe(written)
})

it('has in its note what was typed for a calendar’s meeting without a connection before its page was left', async () => {
  const { backend, sound, cable, start } = await setUp()
  const { page } = await start()
  const startNow = page.getByRole('button', { name: 'Start now', exact: true }).first()
  await startNow.waitFor()
  cable.goDead()
  await startNow.click()
  await page.getByText('Loading meeting').waitFor({ state: 'attached' })
  await page.keyboard.type(TYPED)
  const meetingId = /meetings\/([\da-f-]+)/.exec(page.url())![1]!
  // The page is left while the network is still dead, and the app goes on running. So the words
  // have to be sent without a new start and without their page.
  await page.getByRole('button', { name: 'Back to home' }).click()
  await page.getByRole('button', { name: /^Stop recording/ }).click()
  await eventually(async () => !(await sound.isRecorded()))
  cable.comeBack()
  // Tied to the end alone, as a preparation may stand before the typed words.
  await vi.waitFor(() => expect(noteAtBackend(backend, meetingId)).toMatch(/Ask for the price$/), PATIENCE_MS)
  await vi.waitFor(async () => expect(await page.evaluate(() => window.desktopBridge.noteDraft.listUnsent())).toEqual([]), PATIENCE_MS)
})

it('has after a quit what was typed for an event of the calendar while its meeting was still being made', async () => {
  const { backend, start } = await setUp()
  // An hour from now, so the event is still to come.
  const begin = new Date(Date.now() + 3_600_000)
  const event = addEvent(backend.records, begin, { title: 'A word about prices', time: begin.toTimeString(), people: ['mara'] }, begin)
  const { app, page } = await start()
  // Without an answer to this request the meeting isn't made yet, and the typed words have to be
  // kept for the event instead.
  backend.requestTrouble.misbehave({ _create_meeting_from_event: 'silence' })
  await page.getByText(event.title, { exact: true }).click()
  await page.keyboard.type(TYPED[0]!)
  // Keys at the pace of a machine come before all else, and would leave the page no time to load what keeps them.
  await expect.poll(() => page.evaluate(() => window.desktopBridge.noteDraft.listUnsent())).toHaveLength(1)
  await page.keyboard.type(TYPED.slice(1))
  // Quits right after the last key, without a look at whether the other letters were stored. The
  // note still has to have them all.
  await app.quit()

  backend.requestTrouble.misbehave()
  await start()
  // The event has no meeting at first. Its id turns up once the app that was started again has had
  // the meeting made.
  const meetingId = await eventually(() => backend.records.of('user_calendar_event').get(event.id)?.meeting_id)
  await vi.waitFor(() => expect(noteAtBackend(backend, meetingId)).toBe(TYPED), PATIENCE_MS)
})

it('sends an open note whose recording was stopped before anything was said, and lists it', async () => {
  const { backend, sound, cable, start } = await setUp()
  const { page } = await start()
  // The new meeting has no id that the test could know beforehand, so it is found as the one that
  // isn't in this set.
  const known = new Set(
    backend.records
      .of('meeting')
      .all()
      .map(({ id }) => id)
  )
  cable.goDead()
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await page.locator('.ProseMirror:focus').waitFor()
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await eventually(async () => !(await sound.isRecorded()))
  // By then it was looked at, and had nothing to send.
  await wait(3000)
  await page.locator('.ProseMirror').click()
  // Typed after the recording has ended and with the network still dead, so neither speech nor a
  // running recording can cause the note to be sent.
  await page.keyboard.type(TYPED)
  cable.comeBack()
  const made = await eventually(() => backend.records.of('meeting').find(({ id }) => !known.has(id)))
  await vi.waitFor(() => expect(noteAtBackend(backend, made.id)).toBe(TYPED), PATIENCE_MS)
  await openHomePage(page)
  await page.getByTestId(`meeting-row-${made.id}`).waitFor()
})
