/*
 * Renders the editor of a shared note and that of a local draft against a fake room and a fake
 * world, whose switches cut the connection, refuse the cookie, withhold the views or fill the
 * disk. The cases change a switch, let time pass, and compare the alert's text with whether the
 * editor is there and can be written in.
 */
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import * as Y from 'yjs'
import { room } from '../testing/fake-notes-room.ts'
import { sessionsByKey } from '../documents/document-sessions.ts'
import { createLocalNoteDraft } from '../drafts/open-draft.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { CollaborativeNoteEditor } from './collaborative-note-editor.tsx'
import { LocalFirstNoteEditor } from './local-first-note-editor.tsx'

const world = setUpNotesWorld()
const editor = () => document.querySelector('.ProseMirror')
const alertText = () => screen.queryByRole('alert')?.textContent
/**
 * The user's own copy of the note, whereas `room.doc` is the room's. Typing here makes an unsent
 * edit, and typing there acts as a colleague. It takes the first session, so it suits only cases
 * that open a single note.
 */
const sharedDoc = () => [...sessionsByKey.values()][0]!.getSnapshot().yjsDoc!

async function show(element: React.ReactElement): Promise<void> {
  render(element, { wrapper: SignedIn })
  await pass(500)
}

it('keeps the text on the screen through an outage and a refusal, and says that it is not saved', async () => {
  type(room.doc, 'Theirs')
  const onEdit = vi.fn()
  await show(<CollaborativeNoteEditor noteId="note" onEdit={onEdit} />)
  // Keeps the element itself: the comparison at the end fails if the editor was replaced by a new
  // one, even one with the same text.
  const shown = editor()
  // Forgets whatever was reported while the note opened, so that the one call counted below
  // belongs to "Mine".
  onEdit.mockClear()
  room.turn('unreachable')
  type(sharedDoc(), 'Mine')
  await pass(500)
  expect(alertText()).toMatch(/^This note has no connection.*not saved to Kiroa yet.*Retry$/)
  expect(onEdit).toHaveBeenCalledOnce()

  room.turn(4403)
  await pass(10_000)
  // The pattern ends before any "Retry", so this alert must offer none, unlike the one for the
  // outage.
  expect(alertText()).toMatch(/^You do not have access to this note.*only on this device\.$/)
  expect([editor() === shown, shown?.getAttribute('contenteditable')]).toEqual([true, 'false'])
})

it('lets the user try again with what a room refused that only lets him read', async () => {
  await show(<CollaborativeNoteEditor noteId="note" />)
  // The room changes only after the note has opened. The edit therefore gets into the user's copy
  // first and is refused afterwards, and after the retry "Mine" reaches the room without being
  // typed again.
  room.conduct = 'read-only'
  type(sharedDoc(), 'Mine')
  await pass(5000)
  expect([alertText(), editor()?.getAttribute('contenteditable')]).toEqual([expect.stringMatching(/^You can read.*Retry$/), 'false'])
  room.conduct = 'serve'
  screen.getByText('Retry').click()
  await pass(1000)
  expect([alertText(), editor()?.getAttribute('contenteditable'), paragraphsOf(room.doc)]).toEqual([undefined, 'true', ['Mine']])
})

it('is not troubled by a cookie refresh that fails', async () => {
  await show(<CollaborativeNoteEditor noteId="note" />)
  world.isBackendDown = true
  await pass(16 * 60_000)
  // One socket in all means that the failing refresh neither dropped the open connection nor made
  // a second one.
  expect([alertText(), editor() !== null, room.sockets.length]).toEqual([undefined, true, 1])
})

it('finds the cookie and the view that were missing at first', async () => {
  Object.assign(world, { isBackendDown: true, views: [] })
  await show(<CollaborativeNoteEditor noteId="note" />)
  await pass(4000)
  expect(alertText()).toContain('This note could not be opened')
  Object.assign(world, { isBackendDown: false, views: [{ id: 'view' }] })
  // Nobody presses "Retry" here; the note has to open by itself within these ten seconds.
  await pass(10_000)
  expect([alertText(), editor() !== null]).toEqual([undefined, true])
})

it.each([
  ['by itself', () => pass(15 * 60_000)],
  ['at a press on "Retry"', async () => screen.getByText('Retry').click()],
  ['as the connection returns', async () => ['offline', 'online'].forEach((change) => dispatchEvent(new Event(change)))]
])('opens %s once its cookie is not refused any more', async (_how, act) => {
  // Each row is a different way out of the same state. The five minutes let the alert settle
  // first, and the row without any prompt gets a quarter of an hour for its next attempt.
  world.isCookieRefused = true
  await show(<CollaborativeNoteEditor noteId="note" />)
  await pass(5 * 60_000)
  expect(alertText()).toContain('This note has no connection')
  world.isCookieRefused = false
  await act()
  await pass(500)
  expect([alertText(), editor() !== null]).toEqual([undefined, true])
})

it('asks less and less often for a view that is missing, and ever more rarely for a note that is refused', async () => {
  const requests = () => vi.mocked(window.desktopBridge.apiFetch).mock.calls.filter(([{ url }]) => url.endsWith('/views/_list')).length
  Object.assign(world, { views: [] })
  await show(<CollaborativeNoteEditor noteId="note" />)
  await pass(10 * 60_000)
  // The bounds are averages: fewer than 20 requests in ten minutes is one in more than 30 seconds.
  expect(requests()).toBeLessThan(20)
  Object.assign(world, { views: 403 })
  await pass(2 * 60_000)
  // Counting starts two minutes into the refusal, so that the closer first attempts stay out of
  // the hourly figure. The press on "Retry" below must not wait for the next slow attempt.
  const before = requests()
  await pass(60 * 60_000)
  expect(requests() - before).toBeLessThan(6)
  Object.assign(world, { views: [{ id: 'view' }] })
  screen.getByText('Retry').click()
  await pass(500)
  expect(editor()).not.toBeNull()
})

it('lets nothing be typed into a summary that is still awaited', async () => {
  await show(<CollaborativeNoteEditor noteId="note" viewId="summary" waitForContent autoFocusOnEmpty contentFallback="Writing…" />)
  const state = () => [screen.queryByText('Writing…') !== null, editor()?.getAttribute('contenteditable')]
  expect(state()).toEqual([true, 'false'])
  // The words come from the room, not from this editor, and it is their arrival that unlocks it.
  type(room.doc, 'Key points')
  await pass(500)
  expect(state()).toEqual([false, 'true'])
})

it('says that there is nothing yet in a document that has synced empty', async () => {
  await show(<CollaborativeNoteEditor noteId="note" viewId="summary" waitForContent />)
  expect([screen.queryByText('There is nothing here yet.') !== null, screen.queryByRole('status')]).toEqual([true, null])
})

it('can be written into again after a summary was emptied', async () => {
  type(room.doc, 'Key points')
  // The fragment is as empty as in the case above, but it has been written in before. That history
  // must keep the note from counting as one that has nothing yet.
  room.doc.getXmlFragment('default').delete(0, 1)
  await show(<CollaborativeNoteEditor noteId="note" viewId="summary" waitForContent />)
  expect([screen.queryByText('There is nothing here yet.'), editor()?.getAttribute('contenteditable')]).toEqual([null, 'true'])
})

it('says that a draft is not saved while the disk is full, with its text still there', async () => {
  const draft = createLocalNoteDraft('acme', 'ann')
  // The disk fills after the draft is made and before its first words, so those words exist only
  // in the draft's document until the retry.
  world.store.disk.isFull = true
  type(draft.doc, 'Precious')
  await show(<LocalFirstNoteEditor draft={draft} />)
  expect(alertText()).toMatch(/^This note is not saved on this device.*No space left on device/)
  expect(editor()?.textContent).toBe('Precious')
  world.store.disk.isFull = false
  screen.getByText('Retry').click()
  await pass(200)
  expect(alertText()).toBeUndefined()
})

it.each([
  ['removes them from a draft that is only on this device', undefined, 1],
  ['leaves them to whoever else may write in its note', 'note', 2]
])('with blank lines above the text, %s', async (_, noteId, blockCount) => {
  const draft = createLocalNoteDraft('acme', 'ann')
  const blocks = draft.doc.getXmlFragment('default')
  blocks.push([new Y.XmlElement('paragraph')])
  type(draft.doc, 'Plan')
  // The editor below gets no `noteId`, so the draft's own identity alone has to mark the note as
  // shared and keep both blocks.
  if (noteId) draft.identity.setNoteIdentity(noteId, 'view')
  await show(<LocalFirstNoteEditor draft={draft} />)
  expect(blocks.length).toBe(blockCount)
})
