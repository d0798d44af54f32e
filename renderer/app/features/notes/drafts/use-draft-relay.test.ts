/*
 * Runs the relay hook between a draft and a fake room, and checks that words reach the room once,
 * are not called synced too early, and are not given up when the page closes. `relayed` mounts the
 * hook, `room.turn` changes how the room behaves, and `pass` gives reconnects and receipts time to
 * happen. The outcome is read from both documents, the sockets and the record on the device.
 */
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { room } from '../testing/fake-notes-room.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { handOverUnsentEdits } from '../room/open-connections.ts'
import { evictAllLocalNoteDrafts } from './draft-registry.ts'
import { createLocalNoteDraft } from './open-draft.ts'
import { useDraftRelay } from './use-draft-relay.ts'

const world = setUpNotesWorld()

/**
 * Given a draft, it mounts the hook for that one again, as when its page is reopened. `retry`
 * reads `result.current` when called, so it uses the hook's latest function.
 */
async function relayed(draft = createLocalNoteDraft('acme', 'ann')) {
  const { result, unmount } = renderHook(() => useDraftRelay(draft, 'note'), { wrapper: SignedIn })
  await pass(500)
  return { draft, retry: () => result.current(), unmount }
}

it('waits for the backend and the view, then joins the two texts and keeps them in step', async () => {
  Object.assign(world, { isBackendDown: true, views: [] })
  type(room.doc, 'Theirs')
  const { draft, unmount } = await relayed()
  type(draft.doc, 'Mine')
  await pass(4000)
  expect(draft.getSnapshot().status).toBe('sync-needs-attention')
  world.isBackendDown = false
  await pass(10_000)
  world.views = [{ id: 'summary' }, { id: 'view', is_default: true }]
  await pass(2000)
  expect(draft.getSnapshot()).toMatchObject({ viewId: 'view', status: 'connected-to-kiroa', isAcknowledged: true })

  type(room.doc, 'Theirs again')
  await pass(500)
  // Sorted, because the order in which Yjs joins texts written apart is not fixed.
  expect(paragraphsOf(draft.doc).toSorted()).toEqual(['Mine', 'Theirs', 'Theirs again'])
  // The version is 1 for 'Mine' alone. The room's two texts come in through `Y.applyUpdate`, which
  // is not a local change, so they are saved without counting as edits that the backend lacks.
  expect([paragraphsOf(room.doc), draft.sync.localContentVersion]).toEqual([paragraphsOf(draft.doc), 1])
  unmount()
  expect(room.openSockets).toEqual([])
})

it('does not take words for sent that went into a dead socket', async () => {
  const { draft } = await relayed()
  room.turn('silent')
  type(draft.doc, 'Into the void')
  await pass(5000)
  // The record carries `syncedAt` only while the draft is acknowledged, and a silent room sends no
  // receipt.
  expect(world.store.records.get(draft.draftId)?.syncedAt).toBeUndefined()
  room.turn('unreachable')
  room.turn('serve')
  await pass(1000)
  expect([paragraphsOf(room.doc), draft.sync.isAcknowledged]).toEqual([['Into the void'], true])
})

it('tries once more when the room denies access, and again when the user asks', async () => {
  room.turn(4403)
  const { draft, retry } = await relayed()
  await pass(60_000)
  // Two sockets after a whole minute: the first and one more try. From then on only the user's
  // retry opens another.
  expect([room.sockets.length, draft.getSnapshot().error]).toEqual([2, 'You do not have access to the created note.'])
  room.turn('serve')
  retry()
  await pass(500)
  expect(draft.getSnapshot().status).toBe('connected-to-kiroa')
})

it.each([
  ['note', 1],
  ['another note', 0]
])('stays with the view that the draft has in "%s", and pours its text into no other', async (noteId, sockets) => {
  world.views = [{ id: 'summary' }, { id: 'view' }]
  const draft = createLocalNoteDraft('acme', 'ann')
  // The draft has its note before the relay starts. With 'another note', `setNoteIdentity` refuses
  // 'note' and no socket opens; with 'note', the path must name 'view' although 'summary' comes
  // first.
  draft.identity.setNoteIdentity(noteId, 'view')
  await relayed(draft)
  expect(room.sockets.map(({ url }) => new URL(url).pathname)).toEqual(Array(sockets).fill('/parties/notes/note-note-view-view'))
})

/**
 * Leaves a relay that still owes the room an edit, so `finish` cannot close it yet.
 */
async function leftDuringOutage() {
  const { draft, unmount } = await relayed()
  room.turn('unreachable')
  type(draft.doc, 'Last words')
  unmount()
  return draft
}

it('goes on after its page was left, until the last words have arrived', async () => {
  const draft = await leftDuringOutage()
  // Not awaited here, since its answer comes only as time moves on; it is false because the room
  // stays out of reach.
  const isHandedOver = handOverUnsentEdits()
  await pass(60_000)
  expect(await isHandedOver).toBe(false)
  room.turn('serve')
  await pass(5000)
  // The receipt changes the draft's snapshot, which makes the waiting relay check again and close
  // its socket.
  expect([paragraphsOf(room.doc), room.openSockets]).toEqual([['Last words'], []])
  expect(world.store.records.get(draft.draftId)?.syncedAt).toBeDefined()
})

it.each([
  ['the page is opened again', relayed, 1],
  ['the user signs out', evictAllLocalNoteDrafts, 0],
  ['the room denies access', () => room.turn(4403), 0]
])('stops waiting when %s', async (_, happen, socketCount) => {
  // Reopening gets the same draft, and its new relay closes the waiting one first, hence one
  // socket and not two.
  await happen(await leftDuringOutage())
  await pass(20_000)
  room.turn('silent')
  // With a relay left, the silent room never confirms and the answer is false; with none, nothing
  // is owed and it is true.
  const isHandedOver = handOverUnsentEdits()
  await pass(5000)
  expect([room.openSockets.length, await isHandedOver]).toEqual([socketCount, socketCount === 0])
})
