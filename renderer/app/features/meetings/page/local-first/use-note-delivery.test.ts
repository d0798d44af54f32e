/*
 * Runs the delivery hook against a fake notes room, a fake device store and a desktop bridge whose
 * backend answers each test can swap. A test first leaves something on the device (a note, words
 * typed for a meeting, or edits of a shared note), then starts the hook and lets time pass. It
 * then compares three things: the paragraphs in the room, the records still on the device, and the
 * requests made. The helpers that leave something go before the start, because a round of the
 * delivery works from what the device lists at that moment.
 */
import { renderHook } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import * as Y from 'yjs'
import { room } from '../../../notes/testing/fake-notes-room.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../../../notes/testing/notes-world.ts'
import { SignedIn } from '../../../notes/testing/signed-in.tsx'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../../base/testing/fake-desktop-bridge.ts'
import { evictAllCollaborativeDocumentSessions } from '../../../notes/documents/document-sessions.ts'
import { acquireLocalNoteDraft, evictAllLocalNoteDrafts } from '../../../notes/drafts/draft-registry.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { createLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { forgetWhatIsTypedAhead, leaveToDevice, turnToNotes, typeInto, typeIntoOpened } from '../../../notes/editing/type-ahead.ts'
import { keepWordsOfEvent, useWordsOnDevice } from '../../../notes/editing/words-on-device.ts'
import { pressForDraft, provisionDraft } from './provision-draft.ts'
import { useNoteDelivery } from './use-note-delivery.ts'

const world = setUpNotesWorld()
/**
 * The backend's view of the one meeting here: it is 'm', and its note is 'note'. A note can go to
 * the room only once this relation is listed, so tests delay or replace this answer.
 */
const MEETING = { data: { id: 'm' }, related_records: { dca__note__to__meeting: [{ data: { id: 'note' } }] } }

let requests: string[]
/**
 * Keyed by the ending of a URL. The map is read anew at each request, so a test can change an
 * answer while the delivery is running.
 */
let answers: Record<string, () => ApiFetchResponse | Promise<ApiFetchResponse>>

beforeEach(async () => {
  // The delivery imports this module on demand. Loaded here beforehand, it comes from the module
  // cache later, instead of being loaded in the middle of a test's timing.
  await import('./send-note.ts')
  requests = []
  answers = {
    _create_adhoc: () => answer(200, { meeting_id: 'm' }),
    'meetings/_list': () => answer(200, { list_data: [MEETING] }),
    'sessions/start': () => answer(200, { session_id: crypto.randomUUID() }),
    'sessions/end': () => answer(200, { session_status: 'COMPLETED' })
  }
  const bridge = window.desktopBridge
  // Taken before the bridge is changed below, as the replacement falls back on it and would
  // otherwise call itself.
  const { apiFetch } = bridge
  const answerOr = async (request: ApiFetchRequest) => {
    const name = Object.keys(answers).find((ending) => request.url.endsWith(ending))
    // A request without an answer here, or made while the backend is down, goes to the fake bridge
    // and is not recorded. So `requests` holds just what was answered from the map, and failed
    // tries offline don't show up in it.
    if (!name || world.isBackendDown) return apiFetch(request)
    requests.push(name)
    return answers[name]!()
  }
  const done = async () => ({ success: true })
  Object.assign(bridge, { apiFetch: answerOr, recording: { hearAhead: done, meetingMade: done, stopRecording: done, startLater: done } })
})

/** What a page has left, or an earlier run of the app. */
function leaveNote(text?: string, isRestart = true): LocalNoteDraft {
  const draft = createLocalNoteDraft('acme', 'ann')
  const { doc } = draft
  // The editor keeps more in it than text.
  doc.getMap('copiedBlocks').set('one', true)
  if (text) type(doc, text)
  // Evicting the drafts leaves the app with nothing in memory, as after a restart. Without it the
  // delivery meets a draft that is still held there.
  if (isRestart) evictAllLocalNoteDrafts()
  return draft
}

/**
 * A new path ends the hook's current run and begins another, which may try again what was put off
 * until the next page. What waits for the next sign-in is kept in the hook's state, so only
 * quitting and starting again clears that.
 */
function startApp() {
  const { rerender, unmount } = renderHook(({ path }) => useNoteDelivery(path), { initialProps: { path: '/events' }, wrapper: SignedIn })
  return { quit: unmount, openPage: (path: string) => rerender({ path }) }
}

it.each([true, false])('sends a note once there is a connection, and has its meeting listed, after a restart: %s', async (isRestart) => {
  world.isBackendDown = true
  leaveNote('Typed offline', isRestart)
  await pass(100)
  startApp()
  await pass(60_000)
  // Kept, since the replacement below has to fall back on it. The first request gets the 404,
  // `shift` then yields undefined, and later ones get the real list. This is why the expected
  // requests name the list twice but the creation once.
  const { 'meetings/_list': list } = answers
  // It does not know the new meeting at once.
  const firstAnswers = [answer(404, {})]
  answers['meetings/_list'] = () => firstAnswers.shift() ?? list!()
  world.isBackendDown = false
  // Pauses between rounds grow to 30 seconds at most, so a minute is enough for a round to start
  // after the connection is back.
  await pass(60_000)
  expect(paragraphsOf(room.doc)).toEqual(['Typed offline'])
  expect(requests).toEqual(['_create_adhoc', 'meetings/_list', 'meetings/_list', 'sessions/start', 'sessions/end'])
  expect([await world.store.listUnsent(), room.openSockets]).toEqual([[], []])
})

/** Types for a planned meeting whose note has not come, and leaves its page. */
async function leaveWords(text: string): Promise<void> {
  // Stays down when this helper returns, so that the words cannot be sent early. The caller has to
  // bring the backend back.
  world.isBackendDown = true
  const { unmount: leavePage } = renderHook(() => useWordsOnDevice('m'), { wrapper: SignedIn })
  await pass(100)
  typeInto('m')
  const field = document.activeElement as HTMLTextAreaElement
  field.value = text
  // Setting a field's value from code raises no event, so the input event has to be sent by hand
  // for the words to be noticed.
  field.dispatchEvent(new Event('input'))
  await pass(100)
  turnToNotes()
  leavePage()
  await pass(100)
}

it('puts into its note, once and without a session, what was typed for a planned meeting before its page was left', async () => {
  await leaveWords('Prices\nShifts')
  // Cloned while the words are still unsent, because delivery empties the store. The copy is put
  // back further down to act out a crash between sending and forgetting.
  const kept = structuredClone([...world.store.records.values()])
  type(room.doc, 'Prepared')
  const { quit } = startApp()
  await pass(60_000)
  expect(paragraphsOf(room.doc)).toEqual(['Prepared'])
  world.isBackendDown = false
  await pass(60_000)
  expect([paragraphsOf(room.doc), world.store.records.size]).toEqual([['Prepared', 'Prices', 'Shifts'], 0])

  // The app may have crashed before the device forgot them.
  quit()
  for (const record of kept) world.store.records.set(record.draftId, record)
  startApp()
  await pass(60_000)
  // The second run finds the same words on the device again. It must see that the note has them
  // already, add nothing, and still clear the record.
  expect([paragraphsOf(room.doc), world.store.records.size]).toEqual([['Prepared', 'Prices', 'Shifts'], 0])
  // A set, because the number of lookups doesn't matter. What counts is that no meeting was made
  // and no session started or ended for a planned meeting.
  expect(new Set(requests)).toEqual(new Set(['meetings/_list']))
})

it('makes the meeting of an event for which an earlier run has kept words, and puts them into its note', async () => {
  typeIntoOpened('event')
  await keepWordsOfEvent('acme', 'ann', 'event')
  // The first key, pressed while nothing has the focus, brings up the field that the next line
  // picks up as the active element.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'P' }))
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'Prices'
  field.dispatchEvent(new Event('input'))
  await pass(100)
  forgetWhatIsTypedAhead()
  leaveToDevice('event')
  // Added just for this test. The meeting made of the event is again 'm', so the list leads from
  // there to the same note.
  answers._create_meeting_from_event = () => answer(200, { meeting_id: 'm' })
  startApp()
  await pass(10_000)
  expect([paragraphsOf(room.doc), world.store.records.size]).toEqual([['Prices'], 0])
})

it.each([
  ['has a block that this version does not know', new Y.XmlElement('hologram')],
  ['is too large for an editor', new Y.XmlElement('paragraph')]
])('leaves a note as it is that %s, and keeps on the device what was typed for it', async (_, block) => {
  type(room.doc, 'Prepared')
  block.insert(0, [new Y.XmlText('x'.repeat(100_001))])
  room.doc.getXmlFragment('default').push([block])
  const before = room.doc.getXmlFragment('default').toJSON()
  await leaveWords('Prices')
  world.isBackendDown = false
  startApp()
  await pass(60_000)
  // Compares the two states to a boolean, so that a failure prints true or false instead of a text
  // of more than 100,000 characters. The one record left is the words that could not be put in.
  expect([room.doc.getXmlFragment('default').toJSON() === before, world.store.records.size]).toEqual([true, 1])
})

/** Has the device keep an edit that the room does not have. */
function leaveEdits(): void {
  type(room.doc, 'Prepared')
  const edited = new Y.Doc()
  Y.applyUpdate(edited, Y.encodeStateAsUpdate(room.doc))
  type(edited, 'Typed offline')
  const draftId = 'unsent-edits-view'
  // Encoded against the room's state vector, so the update holds just the paragraph typed offline.
  // It builds on 'Prepared', which the room must already have for the edit to fit in.
  const yjsStateBase64 = Y.encodeStateAsUpdate(edited, Y.encodeStateVector(room.doc)).toBase64()
  const record = {
    version: 1 as const,
    orgId: 'acme',
    ownerId: 'ann',
    title: '',
    createdAt: 1,
    updatedAt: 1,
    noteId: 'note',
    viewId: 'view'
  }
  // Written straight into the store, past the drafts, since in an earlier run the edit would have
  // been kept long before this start.
  world.store.records.set(draftId, { ...record, draftId, yjsStateBase64 })
}

it('sends the edits that an earlier run has left of a shared note, without its page', async () => {
  leaveEdits()
  startApp()
  await pass(10_000)
  expect([paragraphsOf(room.doc), world.store.records.size]).toEqual([['Prepared', 'Typed offline'], 0])
  await pass(60_000)
  expect(room.openSockets).toEqual([])
})

it('tries edits that are damaged once, and leaves them alone', async () => {
  leaveEdits()
  const [record] = world.store.records.values()
  world.store.records.set(record!.draftId, { ...record!, yjsStateBase64: 'AQID' })
  const { openPage } = startApp()
  await pass(5 * 60_000)
  openPage('/search')
  await pass(5 * 60_000)
  // With pauses of at most 30 seconds, a note that is retried would be tried about ten times in
  // the first five minutes alone. One socket after ten minutes and a change of page shows that
  // neither the loop nor the new page took it up again, and the record is still kept.
  expect([room.sockets.length, world.store.records.size]).toEqual([1, 1])
})

it.each([
  ['is refused', 403],
  ['expires', 200]
])('sends such edits after the next sign-in when the one before %s', async (_, status) => {
  leaveEdits()
  // Assigned when the request arrives, so it may be called only after the five seconds below, in
  // which the first round has begun.
  let reply!: () => void
  answers['realtime-session'] = async () => {
    await new Promise<void>((resolve) => (reply = resolve))
    return answer(status, { success: true, realtimeSessionCookie: 'late' })
  }
  const { quit: signOut } = startApp()
  await pass(5000)
  signOut()
  evictAllCollaborativeDocumentSessions()
  // Nobody has any record then.
  world.store.load.mockResolvedValue(null)
  // The answer comes after the sign-out. Whether it refuses or grants the session, the edit must
  // not reach the room on behalf of someone who has left.
  reply()
  await pass(1000)
  expect(paragraphsOf(room.doc)).toEqual(['Prepared'])
  world.store.load.mockReset()
  // Without this entry the request goes to the fake bridge again, and the second sign-in gets its
  // usual answer.
  delete answers['realtime-session']
  startApp()
  await pass(10_000)
  expect(paragraphsOf(room.doc)).toEqual(['Prepared', 'Typed offline'])
})

it('ends the session that a crash has left open before it had its end', async () => {
  answers['meetings/_list'] = () => answer(200, { list_data: [{ ...MEETING, data: { id: 'm', is_recorded: true } }] })
  answers.active_local_session = () => answer(200, { session_id: 'left', user_id: 'ann' })
  const draft = leaveNote('Typed offline', false)
  draft.identity.setMeetingId('m')
  // The draft knows its meeting and that a session was asked for, but not which one came of it.
  // The delivery therefore has to ask for the open session, 'left', and end that one. No new
  // meeting and no new session appear among the requests.
  draft.identity.markSessionCreateAttempted()
  await pass(100)
  evictAllLocalNoteDrafts()
  startApp()
  await pass(10_000)
  expect(requests).toEqual(['meetings/_list', 'active_local_session', 'sessions/end'])
})

it.each([
  ['is being written down just now', 409],
  ['is refused for want of credits', 402]
])('sends a note although the recording of its meeting %s', async (_, status) => {
  // Both refusals concern the recording alone. The words have to arrive all the same.
  answers['sessions/start'] = () => answer(status, { detail: 'No' })
  leaveNote('Typed offline')
  await pass(100)
  startApp()
  await pass(10_000)
  expect(paragraphsOf(room.doc)).toEqual(['Typed offline'])
})

it('sends a note whose own recording was refused before its page was left', async () => {
  answers['sessions/start'] = () => answer(402, { detail: 'No' })
  const draft = leaveNote('Typed in a call', false)
  pressForDraft(draft)
  // The handler is attached at once, because the run fails while time passes below and the
  // rejection would otherwise go unhandled.
  const refusal = provisionDraft(draft).catch((error: unknown) => error)
  await pass(100)
  expect(await refusal).toMatchObject({ status: 402 })
  startApp()
  await pass(10_000)
  expect(paragraphsOf(room.doc)).toEqual(['Typed in a call'])
})

it('sends a note whose meeting the backend lists late, also to who stays on the same page', async () => {
  const { 'meetings/_list': list } = answers
  const listedAt = Date.now() + 9000
  // For nine seconds the meeting is unknown, then it is listed. No page is opened in between, so
  // the delivery has to get there by its own repeated tries.
  answers['meetings/_list'] = () => (Date.now() < listedAt ? answer(404, {}) : list!())
  leaveNote('Typed offline')
  await pass(100)
  startApp()
  await pass(20_000)
  expect(paragraphsOf(room.doc)).toEqual(['Typed offline'])
})

it('asks at the next change of page again for a meeting that the backend has not listed for a minute', async () => {
  const { 'meetings/_list': list } = answers
  answers['meetings/_list'] = () => answer(404, {})
  leaveNote('Typed offline')
  await pass(100)
  const { openPage } = startApp()
  await pass(90_000)
  answers['meetings/_list'] = list!
  await pass(60_000)
  // The list answers properly by now, but the note was put off until the next page, and a further
  // minute on the same page doesn't change that.
  expect(paragraphsOf(room.doc)).toEqual([])
  openPage('/search')
  await pass(10_000)
  expect(paragraphsOf(room.doc)).toEqual(['Typed offline'])
})

it('makes the meeting of a note that is open and was still empty before, and has it listed', async () => {
  const draft = leaveNote(undefined, false)
  acquireLocalNoteDraft(draft)
  await pass(100)
  startApp()
  await pass(10_000)
  expect(requests).toEqual([])
  // The page never changes here, so the run that began at the start must have stayed alive through
  // the empty time to notice these words.
  type(draft.doc, 'Typed late')
  await pass(60_000)
  expect(requests.slice(0, 4)).toEqual(['_create_adhoc', 'meetings/_list', 'sessions/start', 'sessions/end'])
  // What was written is for its page to send.
  expect(room.sockets).toEqual([])
})

it('asks for nothing again that the backend refuses, and for no meeting of an empty note', async () => {
  answers._create_adhoc = () => answer(402, { detail: 'No' })
  leaveNote('Unpaid')
  leaveNote()
  await pass(100)
  const { openPage } = startApp()
  await pass(5 * 60_000)
  openPage('/search')
  await pass(5 * 60_000)
  // Two notes, two pages and ten minutes come to one request: the refused note is not tried again,
  // and the empty one is never asked for.
  expect(requests).toEqual(['_create_adhoc'])
})

it('sends nothing in the name of the next user', async () => {
  let list!: (response: ApiFetchResponse) => void
  answers['meetings/_list'] = () => new Promise((resolve) => (list = resolve))
  leaveNote('For Ann’s team')
  await pass(100)
  const { quit: signOut } = startApp()
  await pass(5000)
  signOut()
  evictAllLocalNoteDrafts()
  // The answer that the old run waited for arrives after the sign-out. No session and no socket
  // may follow from it.
  list(answer(200, { list_data: [MEETING] }))
  await pass(60_000)
  expect([requests, room.sockets]).toEqual([['_create_adhoc', 'meetings/_list'], []])
})
