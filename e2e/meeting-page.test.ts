/*
 * Follows notes, recordings, summaries and preparations through the page of a meeting, against a
 * backend whose delay can be changed. One app and one page serve all tests, which run in order,
 * and a later one goes back to the meeting that the first has made. Most checks compare what the
 * page shows with the backend's records. Waiting is done by polling, as notes, transcripts and
 * summaries arrive some time after the step that causes them.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { stableId } from '../backend/team/stable-id.ts'
import { TestClient } from '../backend/test-client.ts'
import { addressesOf } from './support/environment-of.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage, passVideoQuestion } from './support/open-home-page.ts'
import { PATIENCE_MS } from './support/patience.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const PROMISE = 'I will send you the contract on Monday morning.'

const sound = await VirtualSound.start()
const backend = await startBackend({ analysisStageMs: 100 })
const { records } = backend
const app = new RunningApp({
  home: signedInHome(backend),
  environment: { ...sound.environment, ...addressesOf(backend) }
})
let page: Page

beforeAll(async () => {
  page = await app.mainPage()
  await openHomePage(page)
})
afterAll(async () => {
  await app.quit()
  await backend.close()
  await sound.stop()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const note = () => page.locator('.ProseMirror:visible')
/**
 * Gives the first meeting whose title begins like this. The type hides that there may be none, so
 * the start has to match one of the backend's meetings.
 */
const titled = (start: string) => records.of('meeting').find(({ title }) => title.startsWith(start))!
const ownMeetings = () =>
  records
    .of('meeting')
    .all()
    .filter(({ origin_platform }) => origin_platform === 'DESKTOP')
/**
 * Changing the hash moves within the running app and does not load it anew, so state could carry
 * over from one meeting to the next. `void` keeps the assignment from returning a value to the
 * test.
 */
const open = (path: string) => page.evaluate((hash) => void (location.hash = hash), path)

async function sourceOfFirstReference(): Promise<string> {
  const sources = page.getByRole('region', { name: 'Citation 1 sources' })
  // A reference has its popover once the citations are loaded. They draw it anew, maybe under the pointer that is on its way.
  await eventually(async () => {
    // The pointer leaves first, because resting on the reference would not count as a new hover. A
    // hover that fails while the text is being redrawn is ignored, and the next attempt repeats
    // both moves.
    await page.mouse.move(0, 0)
    await page
      .getByRole('main')
      .getByText('[1]', { exact: true })
      .hover({ force: true })
      .catch(() => {})
    return await sources.isVisible()
  })
  return await sources.innerText()
}

it('makes a meeting and its recording behind the typing, and ends in a summary that cites what was said', async () => {
  // The delay leaves time to type while the meeting and its recording are still being made.
  backend.latency.ms = 300
  await button('New note').click()
  await page.locator('.ProseMirror:focus').waitFor()
  // Holds on to this very element. A locator would also find an editor that had replaced it, and
  // the check further down would miss the change.
  const editor = await note().elementHandle()
  let typed = ''
  const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
  // Types numbered words until the recording runs, and keeps the same text in `typed`. After three
  // rounds that is `w1 w2 w3 `, so a lost, doubled or swapped word would show up in the
  // comparison.
  for (let word = 1; !(await isRecording()); word++) {
    await page.keyboard.type(`w${word} `, { delay: 20 })
    typed += `w${word} `
  }
  backend.latency.ms = 0
  await page.keyboard.type('end')

  // All that typing must have led to a single meeting.
  const [meeting, ...others] = ownMeetings()
  expect(others).toEqual([])
  expect(page.url()).toContain(`/meetings/${meeting!.id}?`)
  expect(await editor!.evaluate((element) => element === document.activeElement)).toBe(true)
  // Repeats the comparison until it holds or the time is up, since the note reaches the backend
  // some time after the keys.
  await vi.waitFor(() => expect(noteAtBackend(backend, meeting!.id)).toBe(`${typed}end`), PATIENCE_MS)

  await sound.say(PROMISE, 'room')
  await eventually(() => transcriptOf(records, meeting!.id).length > 0)
  await button('Stop').click()
  await button('Generate notes').click()
  // Whoever types on goes on with the note.
  await page.keyboard.type(' of the call')
  // `typed` still lacks the `end` from above, so it is added here together with the new words.
  // After two rounds the whole is `w1 w2 end of the call`.
  typed += 'end of the call'
  await expect.poll(() => note().innerText()).toBe(typed)
  await button('Summary').click()
  await note().getByRole('heading').first().waitFor()
  // The first line of the popover must be the sentence that was spoken, as far as speech
  // recognition gets it.
  expect((await sourceOfFirstReference()).split('\n')[0]).toSatisfy((quoted: string) => reads(quoted, PROMISE))
  await expect.poll(() => page.getByRole('textbox', { name: 'Meeting title' }).inputValue()).not.toBe('Untitled meeting')

  // So does whoever comes back from the chat, on either tab.
  await page.keyboard.press('Control+.')
  await page.locator('[data-dock-mode=chat] textarea:focus').waitFor()
  await page.keyboard.press('Escape')
  // Nothing is clicked after leaving the chat, so the words arrive only if the focus has gone back
  // to the text.
  await page.keyboard.type('Call Dana.')
  await expect.poll(() => note().innerText()).toMatch(/\sCall Dana\.\s*$/)
  await button('Notes').click()
  // What was typed into the summary must not have got into the notes.
  expect(await note().innerText()).toBe(typed)
})

it('hears in an open meeting that a colleague has recorded it', async () => {
  const colleague = new TestClient(backend, 'tomas')
  const meeting_id = planMeeting(backend, 'Tidewell: prices')
  records.of('meeting').change(meeting_id, { invitee_user_id_list: [stableId('mara'), colleague.userId] })
  await openMeeting(page, meeting_id)
  // Both buttons have to be seen now, or their absence at the end would prove nothing.
  await button('Start recording').waitFor()
  await button('Meeting prep').waitFor()

  // The colleague records through the backend's services alone. The page is not touched from here
  // on and has to follow by itself.
  const { body: session } = await colleague.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id } })
  await button('Live insights').waitFor()
  const live_metadata = { segment_id: 's1', speaker_role: 'seller', start_ms: 0, end_ms: 900, seq: 1 } as const
  const sentence = {
    reference_id: session.session_id,
    reference_id_type: 'local',
    text: PROMISE,
    speaker: 'Tomás',
    language: 'en'
  } as const
  await colleague.call('TranscriptService', 'attachTextToTranscript', { body: { ...sentence, live_metadata } })
  await colleague.call('LocalMeetingSessionService', 'endLocalMeetingSession', { body: { session_id: session.session_id } })
  await button('Generate notes').waitFor()
  // With a recording from the colleague there is nothing left to start or prepare, so neither
  // button may remain.
  await expect.poll(() => page.getByRole('button', { name: /^(Start recording|Meeting prep)$/ }).count()).toBe(0)
})

it('carries nothing from one meeting to the next', async () => {
  // The second is the meeting from the first test. Its note still begins with `w1`, which is how
  // it is recognized below.
  const [review, own] = [titled('Pipeline review'), ownMeetings()[0]!]
  const pricing = records.of('meeting').change(titled('Pellworth Bakeries: pricing').id, { origin_platform: 'MOBILE' })
  const title = page.getByRole('textbox', { name: 'Meeting title' })
  await open(`/meetings/${pricing.id}`)
  await note().getByText('Only ~300 people at night').waitFor()
  await open(`/meetings/${review.id}`)
  await button('More meeting actions').click()
  await page.getByRole('menuitem', { name: 'Delete meeting' }).click()
  await page.getByRole('alertdialog').waitFor()

  // Moves on with the question about deleting still open. It belongs to the other meeting and must
  // not be shown here.
  await open(`/meetings/${pricing.id}`)
  await title.fill('Typed for another meeting')
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  // The new title was filled in just before, so any saving or redrawing still under way must not
  // land in this meeting. Both the field and the record are checked for that.
  await open(`/meetings/${own.id}`)
  await note().getByText('w1').waitFor()
  expect(await title.inputValue()).toBe(own.title)
  expect(records.of('meeting').get(own.id)?.title).toBe(own.title)
})

it('prepares a meeting from the last one with the customer, and shows that on the note’s page too', async () => {
  const { account_id_list, invitee_contact_id_list } = titled('Northmoor Clinics: quarterly')
  // The planned meeting gets the account and contacts of another customer, so that the earlier
  // review with them counts as its last meeting.
  const { id } = records.of('meeting').change(titled('Haldane Plastics: getting').id, { account_id_list, invitee_contact_id_list })
  await open(`/meetings/${id}`)
  await button('Meeting prep').click()
  await button('Generate prep').click()
  await note().getByRole('heading', { name: 'Who you are meeting' }).waitFor()
  expect(await sourceOfFirstReference()).toContain('Northmoor Clinics: quarterly review')

  // The address for the preparation leads on to the page of the note itself, where the references
  // must work just the same.
  await open(`/meetings/${id}/prep`)
  await page.waitForURL(/#\/notes\//)
  expect(await sourceOfFirstReference()).toContain('Northmoor Clinics: quarterly review')
})

it('offers the preparation again after a recording in which nobody has spoken', async () => {
  const { account_id_list, invitee_contact_id_list } = titled('Northmoor Clinics: quarterly')
  const id = planMeeting(backend, 'Northmoor Clinics: renewal')
  records.of('meeting').change(id, { account_id_list, invitee_contact_id_list, is_external_meeting: true })
  await openMeeting(page, id)
  // Stopped as soon as it can be, with nothing said in between. The recording therefore leaves no
  // sentences to make a summary from.
  await button('Start recording').click()
  await button('Stop').click()
  await button('Meeting prep').waitFor()
  await button('More meeting actions').click()
  await page.getByRole('menuitem', { name: 'Generate meeting prep' }).click()
  await note().getByRole('heading', { name: 'Who you are meeting' }).waitFor()
  // The preparation must be the chosen tab, and not merely exist behind another one.
  expect(await button('Meeting prep').getAttribute('aria-pressed')).toBe('true')
})

it('ends in a summary by itself when the call is over', async () => {
  await open('/events')
  await button('New note').click()
  // The record may not be there yet when the page first opens, so this polls until the address
  // names a meeting that the backend knows.
  const { id } = await eventually(() => records.of('meeting').find((meeting) => page.url().includes(meeting.id)))
  await sound.say(PROMISE, 'room')
  await eventually(() => transcriptOf(records, id).length > 0)

  // Only a call that was seen during the recording can end it, and what lasts less than half a minute is none.
  const leaveCall = await sound.runApp('zoom', 'records', 'microphone')
  // The half minute is counted only after the app has noticed the call, so the log is awaited
  // before the delay. 32 seconds leave two to spare.
  await app.says('meeting apps capturing: zoom')
  await delay(32_000)
  leaveCall()
  await app.says('triggering auto-stop')
  await note().getByRole('heading').first().waitFor()
  expect((await sourceOfFirstReference()).split('\n')[0]).toSatisfy((quoted: string) => reads(quoted, PROMISE))
  // The recording has to be over at the backend too, and not just on the page.
  expect(records.of('local_session').find(({ status }) => status === 'RECORDING')).toBeUndefined()
})

it('sends a note that was left before its meeting came, and takes it off the device with the meeting', async () => {
  const words = 'Left in a hurry'
  await open('/events')
  // With two seconds of delay the note can be typed and left before its meeting exists. The delay
  // is taken away again once the page has been left.
  backend.latency.ms = 2_000
  await button('New note').click()
  await page.locator('.ProseMirror:focus').waitFor()
  await page.keyboard.type(words)
  // Taken from the address while the page is still open, as it names the draft: `new-note-1a-2b`
  // gives `1a-2b`.
  const draftId = /new-note-([\w-]+)/.exec(page.url())![1]
  await button('Back to home').click()
  backend.latency.ms = 0
  // Finds the meeting by the one recording that is going on, so no earlier test may leave a
  // recording running.
  const { meeting_id } = await eventually(() => records.of('local_session').find(({ status }) => status === 'RECORDING'))
  await vi.waitFor(() => expect(noteAtBackend(backend, meeting_id)).toBe(words), PATIENCE_MS)
  await open(`/meetings/${meeting_id}`)
  await note().getByText(words).waitFor()

  // Kept as text because it runs in the page, where the bridge is. The draft's id is written into
  // it, while the ids of the organization and the user come from the session.
  const load = `({ orgId, userId }) => desktopBridge.noteDraft.load({ orgId, ownerId: userId, draftId: '${draftId}' })`
  const stored = () => page.evaluate(`desktopBridge.auth.getSession().then(${load})`)
  // Sending the note does not take the draft off the device. It has to be there now for its
  // absence after the deletion to mean something.
  expect(await stored()).not.toBeNull()
  await button('Stop').waitFor()
  await button('More meeting actions').click()
  await page.getByRole('menuitem', { name: 'Delete meeting' }).click()
  await button('Stop and delete').click()
  await passVideoQuestion(page)
  // Polled, since the draft may go a little later than the meeting.
  await expect.poll(stored).toBeNull()
  expect(app.log).not.toContain(' ERROR ')
})
