/*
 * Runs document sessions against a fake room that can serve, refuse, fall silent, be out of reach
 * or only let the user read. An edit to the session's document should end up in the room's
 * document, and until the room confirms it, in the fake store that plays the device. The tests
 * change the room's conduct, let time pass, and compare both documents, the store and the
 * session's snapshot. Since sessions are shared by key, opening again within a test gives the same
 * one unless it was evicted.
 */
import { toast } from 'sonner'
import { expect, it, onTestFinished, vi } from 'vitest'
import { messageYjsUpdate } from 'y-protocols/sync'
import type * as Y from 'yjs'
import { room } from '../testing/fake-notes-room.ts'
import { handOverUnsentEdits } from '../room/open-connections.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../testing/notes-world.ts'
import { evictAllCollaborativeDocumentSessions, scheduleCollaborativeDocumentEvictionForNote, sessionsByKey } from './document-sessions.ts'
import { getOrCreateCollaborativeDocumentSession } from './open-document-session.ts'

const world = setUpNotesWorld()

async function open(cookie = 'first') {
  const session = getOrCreateCollaborativeDocumentSession({ orgId: 'acme', ownerId: 'ann', noteId: 'n', viewId: 'v' })
  session.connect(cookie)
  // The document enters the snapshot only after the session has awaited the restoring of unsent
  // edits.
  await pass(100)
  return { session, doc: session.getSnapshot().yjsDoc! }
}

async function handOver(): Promise<boolean> {
  // The question is put first and awaited last, since a room that does not answer is only given up
  // on as time passes.
  const answer = handOverUnsentEdits()
  await pass(4500)
  return await answer
}

it('opens one socket for all who show a view, at the address that the room expects, and keeps it alive', async () => {
  const { session } = await open('a=b')
  expect((await open()).session).toBe(session)
  await pass(120_000)
  // The second open passed another cookie, but a session that has a connection ignores it. The
  // equals sign is encoded twice: = becomes %3D, and its percent sign then makes %253D.
  expect(room.sockets.map(({ url }) => url)).toEqual([
    expect.stringMatching(/^ws:\/\/localhost:4810\/parties\/notes\/note-n-view-v\?_pk=[\da-f-]{36}&session=a%253Db$/)
  ])
  const lastActive = () => session.getSnapshot().provider?.awareness.getLocalState()?.lastActive as number
  // Two minutes have passed since the opening, so a value this recent must have been renewed
  // meanwhile.
  expect(Date.now() - lastActive()).toBeLessThan(10_000)
})

it('renews an expired cookie without a word to the user, and without losing one of theirs', async () => {
  const { session, doc } = await open()
  const { provider } = session.getSnapshot()
  const errors = new Set<string | null>()
  // Collects the error of each change, so that even one shown for a moment would be found. A set
  // with null alone means there was none.
  session.subscribe(() => errors.add(session.getSnapshot().error))
  room.turn(4401)
  type(doc, 'Typed meanwhile')
  room.turn('serve')
  await pass(2000)
  expect([paragraphsOf(room.doc), [...errors]]).toEqual([['Typed meanwhile'], [null]])
  expect(room.sockets.at(-1)?.url).toMatch(/session=c1$/)
  // Whoever holds the provider can go on using it, as the new cookie does not bring a new one.
  expect(session.getSnapshot().provider).toBe(provider)
})

it('renews a cookie that is refused before the socket opens, and meanwhile keeps trying with it', async () => {
  room.expiredCookie = 'first'
  const { session } = await open()
  await pass(3000)
  expect([session.getSnapshot().syncStatus, room.sockets.at(-1)?.url]).toEqual(['synced', expect.stringMatching(/session=c1$/)])
  expect(room.sockets.length).toBeGreaterThan(4)
})

it.each([
  ['an addition', (doc: Y.Doc) => type(doc, 'Mine')],
  ['a deletion', (doc: Y.Doc) => doc.getXmlFragment('default').delete(0, 1)]
])('keeps %s on the device while the room only lets the user read, says so, and hands it over once it may', async (_, edit) => {
  // Gives the deletion something to delete.
  type(room.doc, 'Theirs')
  const { session, doc } = await open()
  room.conduct = 'read-only'
  edit(doc)
  await pass(5000)
  expect(session.getSnapshot()).toMatchObject({
    error: 'You can read this note, but not change it',
    isRetryable: false,
    connectionStatus: 'connected',
    unsentEdits: 'on-device'
  })
  // The edit is in the store and not in the room. What others write must still come in, as the
  // next lines check.
  expect([world.store.records.size, paragraphsOf(room.doc)]).toEqual([1, ['Theirs']])
  type(room.doc, 'More')
  await pass(100)
  expect(paragraphsOf(doc)).toContain('More')

  session.retryProviderConnect()
  await pass(5000)
  expect(session.getSnapshot()).toMatchObject({ error: 'You can read this note, but not change it', unsentEdits: 'on-device' })

  // Ends the session, so that the next one has a new document and can know the edit only from the
  // store.
  evictAllCollaborativeDocumentSessions()
  room.conduct = 'serve'
  const later = await open()
  await pass(200)
  // The first document can still be read after its session has ended, and serves as the expected
  // text.
  expect([paragraphsOf(room.doc), later.session.getSnapshot().unsentEdits]).toEqual([paragraphsOf(doc), 'none'])
  expect(world.store.records.size).toBe(0)
})

it('hands over what the room has dropped while it only let the user read, also when they have typed on since, and each time', async () => {
  const { session, doc } = await open()
  for (const text of ['One', 'Two', 'Three']) {
    room.conduct = 'read-only'
    type(doc, text)
    room.conduct = 'serve'
    // This edit follows the dropped one in the same client's sequence, so Yjs cannot show it in
    // the room until the missing one has been sent again.
    type(doc, 'More')
    await pass(5000)
    expect([paragraphsOf(room.doc), session.getSnapshot()]).toMatchObject([paragraphsOf(doc), { unsentEdits: 'none', error: null }])
  }
})

it('asks a room that keeps refusing less and less often, and says so', async () => {
  room.turn(4401)
  const { session } = await open()
  await pass(120_000)
  // A fixed attempt each second would have made about 120 sockets in this time.
  expect([room.sockets.length, session.getSnapshot().error]).toEqual([7, 'This note has no connection'])
  room.turn('serve')
  session.retryProviderConnect()
  await pass(100)
  // A retry on a connection that works must leave it as it is.
  session.retryProviderConnect()
  expect(session.getSnapshot()).toMatchObject({ connectionStatus: 'connected', syncStatus: 'synced', error: null })
})

it('gives up after the second denial, and can then be evicted', async () => {
  const { session, doc } = await open()
  room.turn(4403)
  type(doc, 'Refused')
  await pass(60_000)
  expect(session.getSnapshot()).toMatchObject({
    error: 'You do not have access to this note',
    isRetryable: false,
    unsentEdits: 'on-device'
  })
  // One more attempt followed the first denial, and none came in the rest of the minute.
  expect([room.sockets.length, await handOver()]).toEqual([2, false])
  scheduleCollaborativeDocumentEvictionForNote('n')
  await pass(21_000)
  // Edits that the room will not take no longer count as edits to send. If they did, the eviction
  // would put itself off again and again.
  expect(sessionsByKey.size).toBe(0)
})

it('stays after its page has gone until the room has every edit, through an outage and an expired cookie', async () => {
  const { doc } = await open()
  // Without the backend no new cookie can be had, so the edit stays unsent for now.
  world.isBackendDown = true
  room.turn(4401)
  type(doc, 'Last words')
  scheduleCollaborativeDocumentEvictionForNote('n')
  await pass(90_000)
  // The eviction timer has run out by now, but starts anew as long as edits can still reach the
  // room.
  expect(sessionsByKey.size).toBe(1)
  world.isBackendDown = false
  room.turn('serve')
  await pass(90_000)
  expect([paragraphsOf(room.doc), sessionsByKey.size, room.openSockets.length]).toEqual([['Last words'], 0, 0])
})

it('answers truly whether the edits are handed over', async () => {
  const { doc } = await open()
  room.turn('silent')
  // A silent room does not matter while there is nothing to hand over.
  expect(await handOver()).toBe(true)
  type(doc, 'Hello')
  expect(await handOver()).toBe(false)
  room.turn(4401)
  await pass(10)
  room.turn('serve')
  expect([await handOver(), paragraphsOf(room.doc)]).toEqual([true, ['Hello']])
})

it('keeps on the device what was typed offline, until a later visit has sent it', async () => {
  const before = await open()
  type(before.doc, 'Online')
  await pass(200)
  // What the room has confirmed leaves no record on the device.
  expect(world.store.records.size).toBe(0)
  room.turn('unreachable')
  type(before.doc, 'Offline')
  type(before.doc, 'Still offline')
  evictAllCollaborativeDocumentSessions()

  room.turn('serve')
  // The spy sits on the prototype, and before the next open, so that it also sees the first
  // messages of the new socket.
  const send = vi.spyOn(Object.getPrototypeOf(room.sockets[0]), 'send')
  onTestFinished(() => send.mockRestore())
  const { doc } = await open()
  await pass(200)
  expect([paragraphsOf(doc), world.store.records.size]).toEqual([['Online', 'Offline', 'Still offline'], 0])
  // The room brings back the lines of late edits alone, and takes all that comes after the first sync for new.
  const isEdit = ([message]: unknown[]) => message instanceof Uint8Array && message[0] === 0 && message[1] === messageYjsUpdate
  // No separate update is sent, so the offline lines can only have travelled with the sync itself.
  expect(send.mock.calls.filter(isEdit)).toEqual([])
  expect(paragraphsOf(room.doc)).toEqual(paragraphsOf(doc))
})

it('opens a note whose unsent edits are damaged, says so, leaves them alone, and knows that new ones are only in memory', async () => {
  world.store.load.mockRejectedValue(new Error('Stored local note draft is corrupted'))
  const { session, doc } = await open()
  expect(toast.getHistory()).toMatchObject([{ title: 'Your latest edits to this note are not saved' }])
  room.turn('unreachable')
  type(doc, 'Offline')
  await pass(200)
  expect(session.getSnapshot().unsentEdits).toBe('in-memory')
  room.turn('serve')
  await pass(3000)
  // The room has the new edit in the end. The store was neither written nor cleared, which leaves
  // the damaged record as it was.
  expect([session.getSnapshot().unsentEdits, world.store.save.mock.calls, world.store.delete.mock.calls]).toEqual(['none', [], []])
})
