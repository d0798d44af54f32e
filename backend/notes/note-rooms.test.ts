/*
 * Tests the notes rooms from outside, with a real backend on a temporary folder and real web
 * sockets. `visit` opens a note as the app does, through a Yjs provider, and `knock` opens a bare
 * socket to see with which code it is closed. What one visitor writes travels through the room to
 * the others and into the records, so the tests wait for it with `eventually`. Each test starts
 * with one new meeting, whose note view gives the room its name.
 */
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import YPartyKitProvider from 'y-partykit/provider'
import * as Y from 'yjs'
import { noteContentFromMarkdown, noteContentToText, readNoteContent, writeNoteContent } from '#packages/editor/schema/index.ts'
import { deleteMeeting } from '../meetings/delete-meeting.ts'
import { nameMeeting } from '../meetings/name-meeting.ts'
import { addMeeting, noteOfMeeting } from '../meetings/new-meeting.ts'
import { SUMMARY_TEMPLATE_ID } from '../meetings/write-summary.ts'
import { startBackend, type Backend } from '../start-backend.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import { stableId } from '../team/stable-id.ts'
import { TestClient } from '../test-client.ts'
import { readViewContent, writeViewContent } from './view-content.ts'

let dataFolder: string
let backend: Backend
let meeting: MeetingRecord
let viewId: string
let roomName: string

beforeEach(async () => {
  dataFolder = await mkdtemp(join(tmpdir(), 'kiroa-notes-'))
  backend = await startBackend({ dataFolder })
  meeting = addMeeting(backend.records, stableId('mara'), { title: 'Call' })
  const noteId = noteOfMeeting(backend.records, meeting.id)!.id
  viewId = backend.records.of('note_view').find(({ note_id }) => note_id === noteId)!.id
  // `NoteRooms.connect` takes both ids out of a name of this form, and refuses entry if the view
  // is not one of that note.
  roomName = `note-${noteId}-view-${viewId}`
})

// Closes whichever backend the variable holds by then, so a test that restarts it must assign the
// new one.
afterEach(async () => {
  await backend.close()
  await rm(dataFolder, { recursive: true })
})

const cookieOf = (name: string) => backend.realtimeSessions.issue({ userId: stableId(name) }).secret
const eventually = (check: () => void) => vi.waitFor(check, 10_000)

/**
 * Pass an existing document to come back with what a visitor already had, or another room to open
 * a different view.
 */
async function visit(name: string, doc = new Y.Doc(), room = roomName) {
  const options = { party: 'notes', params: { session: cookieOf(name) }, WebSocketPolyfill: WebSocket as never }
  const provider = new YPartyKitProvider(new URL(backend.origin).host, room, doc, options)
  onTestFinished(() => {
    provider.destroy()
    doc.destroy()
  })
  // Before this the document may still lack what the server has, and a test would write into an
  // empty one.
  await eventually(() => expect(provider.synced).toBe(true))
  return {
    provider,
    text: () => noteContentToText(readNoteContent(doc)),
    write: (markdown: string) => writeNoteContent(doc, noteContentFromMarkdown(markdown))
  }
}

async function knock(session: string, room = roomName) {
  const socket = new WebSocket(`ws://${new URL(backend.origin).host}/parties/notes/${room}?session=${session}`)
  // Listens before the socket is open, because a refused visitor is closed right after the upgrade
  // and the event could be missed.
  const closeCode = once(socket, 'close').then(([code]) => code as number)
  await once(socket, 'open')
  return { socket, closeCode }
}

it('names an untitled meeting by its notes once it is neither recorded nor written in', async () => {
  const title = () => backend.records.of('meeting').get(meeting.id)?.title
  backend.records.of('meeting').change(meeting.id, { title: 'Untitled meeting' })
  const mara = await visit('mara')
  mara.write('## Call with [Ida](https://ida.test):\n\nBudget')
  await eventually(() => expect(readViewContent(backend.records, viewId)).toContain('Ida'))

  // A recording in progress has to keep the meeting from being named, even when `nameMeeting` is
  // called directly.
  const session = { id: 'one', meeting_id: meeting.id, user_id: stableId('mara'), started_at: '', ended_at: null }
  backend.records.of('local_session').put({ ...session, status: 'RECORDING' })
  nameMeeting(backend.records, meeting.id)
  backend.records.of('local_session').put({ ...session, status: 'COMPLETED' })
  // Ending the session alone changes nothing either: the visitor is still in the room.
  expect(title()).toBe('Untitled meeting')
  // The last visitor's leaving empties the room, which reports the note through `onLeft`. The
  // title is the first line without its heading mark, link address and colon.
  mara.provider.destroy()
  await eventually(() => expect(title()).toBe('Call with Ida'))
})

it('keeps two people and the view’s content in step, and shows who is there', async () => {
  const [mara, tomas] = [await visit('mara'), await visit('tomas')]
  mara.write('Ask about **pricing**')
  mara.provider.awareness.setLocalStateField('user', { name: 'Mara' })
  const present = () => [...tomas.provider.awareness.getStates().values()]
  await eventually(() => expect(present()).toContainEqual({ user: { name: 'Mara' } }))
  // Needs no waiting of its own: the text was sent before the name on the same socket, so whoever
  // has seen the name has the text.
  expect([tomas.text(), readViewContent(backend.records, viewId)]).toEqual(['Ask about pricing', 'Ask about **pricing**'])

  // Content written by the backend is merged into the open document, and what people typed stays.
  writeViewContent(backend.records, viewId, '## Summary')
  await eventually(() => expect([mara.text(), tomas.text()]).toEqual(Array(2).fill('Ask about pricing\nSummary')))

  // Keeps the provider from connecting again, which would bring the name back. The socket is then
  // cut without a farewell, so that the room itself has to remove the visitor's presence.
  mara.provider.shouldConnect = false
  ;(mara.provider.ws as unknown as WebSocket).terminate()
  await eventually(() => expect(present()).not.toContainEqual({ user: { name: 'Mara' } }))
})

it('makes the first document from the content once, and has it after a restart', async () => {
  writeViewContent(backend.records, viewId, 'First words')
  const mara = await visit('mara')
  expect(mara.text()).toBe('First words')
  mara.write('First words, and more')
  await eventually(() => expect(readViewContent(backend.records, viewId)).toBe('First words, and more'))

  await backend.close()
  backend = await startBackend({ dataFolder })
  const tomas = await visit('tomas')
  expect(tomas.text()).toBe('First words, and more')
  // Mara's copy dates from before the restart. Had the backend made a new document out of the
  // content, Yjs would take the two for different insertions and the text would appear twice.
  Y.applyUpdate(tomas.provider.doc, Y.encodeStateAsUpdate(mara.provider.doc))
  expect(tomas.text()).toBe('First words, and more')
})

it('keeps a single record of a note that everybody has left, which the assistant reads in no time', async () => {
  const mara = await visit('mara')
  for (const words of ['First', 'First words']) mara.write(words)
  const records = () => backend.records.of('note_update').having('view_id', viewId)
  // Each change is first stored as a record of its own. Without seeing several, the single one
  // below would prove nothing.
  await eventually(() => expect(records().length).toBeGreaterThan(2))
  mara.provider.destroy()
  // Closing the empty room merges the updates.
  await eventually(() => expect(records()).toHaveLength(1))
  expect((await visit('tomas')).text()).toBe('First words')
})

it.each([
  ['', false],
  [', also when the app was quit', true]
])('keeps what was typed without a connection into lines that a text written anew has elsewhere, or not at all%s', async (_, isQuit) => {
  // Makes four blocks: heading, list, heading, list. The index 3 used below is the list under
  // "Said".
  writeViewContent(backend.records, viewId, '## Points\n\n- one\n- two\n- three\n\n## Said\n\n- four')
  const mara = await visit('mara')
  const closed = new Promise((resolve) => mara.provider.once('connection-close', resolve))
  mara.provider.disconnect()
  await closed
  // Collects just what is changed while offline, as a stand-alone set of updates.
  const unsent: Uint8Array[] = []
  mara.provider.doc.on('update', (update: Uint8Array) => unsent.push(update))
  const texts = mara.provider.doc.getXmlFragment('default').createTreeWalker((part) => part instanceof Y.XmlText)
  for (const text of [...texts] as unknown as Y.XmlText[]) if (/two|four/.test(String(text))) text.insert(text.length, ' MORE')
  const said = mara.provider.doc.getXmlFragment('default').get(3) as Y.XmlElement
  const added = (said.get(0) as Y.XmlElement).clone()
  // The copy must be in the document before its children can be read, hence the push ahead of the
  // edits to its line.
  said.push([added])
  const line = added.get(0) as Y.XmlElement
  // A copied line would otherwise share its id with the line "four".
  line.setAttribute('id', crypto.randomUUID())
  line.delete(0, 1)
  line.insert(0, [new Y.XmlText('NEW')])
  // "two" is gone, and "four" has moved to the first list, while Mara's changes to both are still
  // unsent.
  writeViewContent(backend.records, viewId, '## Points\n\n- one\n- four\n- three')
  await backend.close()
  backend = await startBackend({ dataFolder })
  // A second rewriting after a restart, so the old lines have to be recognised across both. Now
  // "three" is gone as well.
  writeViewContent(backend.records, viewId, '## Points\n\n- one\n- four\n- five')
  // Holds the unsent changes without the text they were made in. Yjs keeps such updates waiting
  // until the server has sent what they build on.
  const restored = new Y.Doc()
  Y.applyUpdate(restored, Y.mergeUpdates(unsent))
  const readers = [await visit('tomas'), await visit('mara', isQuit ? restored : mara.provider.doc)]
  // "two" returns because it was edited, "four" has its addition in the new place with the added
  // line after it, and the untouched "three" stays away.
  const expected = 'Points one two MORE four MORE NEW five'
  await eventually(() => expect(readers.map(({ text }) => text().split(/\s+/).join(' ').trim())).toEqual([expected, expected]))
})

it('has a line once in the next summary that its user has corrected there and in the notes', async () => {
  await backend.close()
  backend = await startBackend({ dataFolder, analysisStageMs: 0 })
  const client = new TestClient(backend)
  // One spoken sentence gives the summary a section after the notes, on which the pattern at the
  // end relies.
  const said = { text: 'Hello.', speaker: null, speaker_user_id: null, start_timestamp: new Date().toISOString() }
  backend.records.of('transcript_sentence').put({ id: 'r/1', meeting_id: meeting.id, ...said })
  const summarise = async () => {
    await client.call('MeetingService', 'processMeetingCompletion', { body: { meeting_id: meeting.id } })
    await eventually(() => expect(backend.records.of('meeting').get(meeting.id)?.meeting_status).toBe('completed'))
    // The template id tells the summary from the view in which people type. Both belong to the
    // same note, whose id is part of the room name.
    return backend.records.of('note_view').having('template_id', SUMMARY_TEMPLATE_ID).find(isOfMeeting)!
  }
  const isOfMeeting = ({ note_id }: { note_id: string }) => roomName.includes(note_id)

  const notes = await visit('mara')
  notes.write('send price list\n\ncall Ida')
  await eventually(() => expect(readViewContent(backend.records, viewId)).toContain('Ida'))
  const { id, note_id } = await summarise()
  const summary = await visit('mara', new Y.Doc(), `note-${note_id}-view-${id}`)
  // Makes the same correction in both documents, which could be mistaken for two different lines.
  for (const { provider } of [notes, summary]) {
    const texts = provider.doc.getXmlFragment('default').createTreeWalker((part) => part instanceof Y.XmlText)
    const line = ([...texts] as unknown as Y.XmlText[]).find((text) => String(text) === 'send price list')!
    line.insert(line.length, ' today')
  }
  for (const view of [viewId, id]) await eventually(() => expect(readViewContent(backend.records, view)).toContain('today'))
  // Summarises once more in between, since a doubled line might show only when a summary builds on
  // a corrected one.
  await summarise()
  // Nothing may stand between the two lines and the next heading, so a second copy, old or
  // corrected, fails the match.
  expect((await summarise()).content).toMatch(/From the notes\n\n- send price list today\n- call Ida\n\n##/)
})

it('takes a change that comes in pieces', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const [mara, tomas] = [await visit('mara'), await visit('tomas')]
  // Well over a megabyte, so the client splits the message and `joinChunks` has to put it
  // together.
  mara.provider.doc.getText('large').insert(0, 'x'.repeat(2_500_000))
  await eventually(() => expect(tomas.provider.doc.getText('large').length).toBe(2_500_000))
})

it('refuses a bad cookie, a note that is not the visitor’s to see, and nonsense', async () => {
  backend.records.of('meeting').change(meeting.id, { is_private: true })
  const otherView = backend.records.of('note_view').find(({ id }) => id !== viewId)!
  // `%25` is decoded to a lone `%`, on which `decodeURIComponent` throws. `decodeCookie` catches
  // that, and the visitor is turned away as unknown.
  expect(await (await knock('made-up%25')).closeCode).toBe(4401)
  expect(await (await knock(cookieOf('tomas'))).closeCode).toBe(4403)
  // Names the view together with a note to which it does not belong.
  expect(await (await knock(cookieOf('tomas'), `note-${otherView.note_id}-view-${viewId}`)).closeCode).toBe(4403)

  const { socket, closeCode } = await knock(cookieOf('mara'))
  // Reads as a sync message (0) with an update (2) of three bytes, which are no valid Yjs update.
  // The error closes this socket with 1007.
  socket.send(Uint8Array.of(0, 2, 3, 255, 255, 255))
  expect(await closeCode).toBe(1007)
})

it('takes nothing more for a note that was deleted', async () => {
  const mara = await visit('mara')
  const closed = new Promise((resolve) => mara.provider.once('connection-close', ({ code }: { code: number }) => resolve(code)))
  deleteMeeting(backend.records, meeting)
  // Access is checked anew with each message, so it is this change that makes the room notice the
  // deletion and close.
  mara.write('Too late')
  expect(await closed).toBe(4403)
  expect(backend.records.of('note_update').all()).toEqual([])
})

it.each([4401, 4403] as const)('closes with %i when it is told to', async (code) => {
  const { closeCode } = await knock(cookieOf('mara'))
  const body = JSON.stringify({ now: code, always: code })
  await fetch(`${backend.origin}/development/note-rooms`, { method: 'POST', headers: { 'content-type': 'application/json' }, body })
  // The first socket was open when the order came and is closed by `now`; the second knocks
  // afterwards and meets `always`.
  expect([await closeCode, await (await knock(cookieOf('mara'))).closeCode]).toEqual([code, code])
})
