/*
 * Drives a simulated Mac and its backend through imports of earlier messages and checks what the
 * user is told and what the backend keeps. Most tests hold or spoil one kind of request, wait with
 * asked() or until() for the import to get there, change something, and then release the request.
 * The result is read from three places: the progress events heard by the window, the import
 * records, and the stored texts. The order matters: a change made before the import has reached
 * the held request would test an import that had not begun.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import type { HistoryImportProgress } from '#shared/texts/history-import.ts'
import { stableId } from '../../backend/team/stable-id.ts'
import { firstOnly, HOUR_MS, PlayedMac, SECOND_MS, until } from './played-mac.ts'

/**
 * ines and stranger have no fixed role: each test turns on the handles it needs, and the rest
 * count as chats that are not on.
 */
const { dana, kofi, helen, ines, rob, stranger } = HANDLES

/**
 * Holds all progress events heard so far, oldest first, so at(-1) is the current state and its run
 * describes the whole series of imports.
 */
const progress = (mac: PlayedMac) => mac.heard('imessage:history-import-progress') as HistoryImportProgress[]
/**
 * The promise settles when this import is over, not when it is accepted, so tests keep it in a
 * variable and await it after releasing the backend. A null rangeStart sets no limit: for Dana it
 * brings 120 texts, against 2 with a limit of twelve hours.
 */
const start = (mac: PlayedMac, handle: string, rangeStart: string | null = null) =>
  mac.call('imessage:start-history-import', { counterpartyHandle: rawHandle(handle), chatId: `iMessage;-;${handle}`, rangeStart })
/**
 * For chats whose id does not follow from the handle, such as a group, an SMS chat or somebody
 * else's conversation.
 */
const startChat = (mac: PlayedMac, chatId: string, handle: string) =>
  mac.call('imessage:start-history-import', { counterpartyHandle: rawHandle(handle), chatId, rangeStart: null })
/**
 * Unlike start(), this does not wait for the import to end. It asks for a chat that has been
 * turned on with its earlier messages, and an entry whose chat is not on that way is dropped when
 * its turn comes.
 */
const queue = (mac: PlayedMac, handle: string) =>
  mac.call('imessage:queue-history-import', { handle: rawHandle(handle), syncHandle: handle, chatId: null })

it('imports a conversation in batches, under a lease and a policy that change on the way', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  // The reaction must not count as a message: the totals below stay at 120, and the newest text is
  // still the one about Thursday.
  mac.messages.addMessage(dana, 'Liked “On its way”', { isReaction: true })
  expect(await mac.call('imessage:get-history-import-state')).toBeNull()
  // With afterWork the backend stores the batch and just its answer is held. The import therefore
  // stands between two batches while the Mac sleeps for an hour and Kofi's chat changes the
  // policy.
  const release = mac.backend.texts.hold(firstOnly(/batches/), { afterWork: true })
  const running = start(mac, dana)
  await mac.asked(/batches/)
  await mac.sleep(HOUR_MS)
  await mac.turnOn(kofi)
  release()
  await running

  // An active state is shown by its batch number, any other by its status. The numbers must rise
  // without a gap or a repeat, although the first answer came late.
  expect(progress(mac).map((state) => ('batchSequence' in state ? state.batchSequence : state.status))).toEqual([
    'idle',
    'starting',
    0,
    1,
    2,
    3,
    'completed'
  ])
  expect(await mac.call('imessage:get-history-import-state')).toMatchObject({ status: 'completed', accepted: 120, rejected: 0 })
  expect(await mac.call('imessage:list-history-imports')).toMatchObject([{ counterpartyHandle: dana, acceptedCount: 120 }])
  // The window is told once for the whole import, not once for each batch.
  expect(mac.heard('imessage:contact-messages-changed')).toEqual([null])

  const first = await mac.call('imessage:get-contact-messages', stableId('dana'))
  const second = await mac.call('imessage:get-contact-messages', stableId('dana'), first.nextCursor)
  expect(first.messages[0]).toMatchObject({ body: 'You will have it by Thursday.', direction: 'OUTBOUND', counterpartyHandle: dana })
  // Pages run from new to old and stored() from old to new, hence the reversal. Two pages cover
  // the newest 100 of the 120 texts, with no overlap or gap where they meet.
  expect([...first.messages, ...second.messages].map(({ body }) => body)).toEqual(mac.stored().toReversed().slice(0, 100))
})

it('reads no further back than it is asked to, and can be cancelled', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  // Two of Dana's texts are younger than twelve hours. They are also what the length of 2 at the
  // end of the test goes back to.
  await start(mac, dana, new Date(Date.now() - 12 * HOUR_MS).toISOString())
  expect(progress(mac).at(-1)).toMatchObject({ status: 'completed', accepted: 2, rejected: 0 })

  mac.takeRequests()
  // Without afterWork the batch is held before the backend has worked on it, so the cancel gets in
  // first and the batch adds nothing to the two texts already stored.
  const release = mac.backend.texts.hold(/batches/)
  const running = start(mac, dana)
  await mac.asked(/batches/)
  await mac.call('imessage:cancel-history-import')
  release()
  await running
  expect(progress(mac).slice(-2)).toMatchObject([{ status: 'cancelling' }, { status: 'cancelled' }])
  expect(mac.stored()).toHaveLength(2)
})

it("sends nobody else's chat under the handle of a contact", async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  // Dana is a member of this group, but the others in it never agreed to anything. Her handle must
  // not open it, just as it must not open the stranger's direct chat.
  const groupWithDana = mac.messages.addChat(dana, { isGroup: true })
  mac.messages.addMessage(dana, 'To all of you')
  for (const chatId of [`iMessage;-;${stranger}`, groupWithDana]) {
    await startChat(mac, chatId, dana)
    expect(progress(mac).at(-1)).toMatchObject({ status: 'failed', error: 'Local message source unavailable: chat-mismatch' })
  }
  // The mismatch is found on the Mac itself, so no batch leaves it.
  expect(mac.takeRequests()).not.toContain('batches')
})

it('sends no batch again once the contact is excluded', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = start(mac, dana)
  await mac.asked(/batches/)
  await mac.call('imessage:add-contact-exclusion', mac.connectionId, await mac.revision(), stableId('dana'))
  // Empties the list of requests, so that the check below sees just what is sent after the
  // exclusion.
  mac.takeRequests()
  release()
  await running
  // After the refused batch the Mac asks the backend once where the import stands, learns that it
  // is revoked, and stops. A second batch would show up in the first list.
  expect([mac.takeRequests(), mac.stored()]).toEqual([['_resume'], []])
  expect(progress(mac).at(-1)).toMatchObject({ status: 'failed', error: 'history import revoked' })
})

it('does not repeat a batch that times out after a cancel which the backend has missed', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  const timeouts: AbortController[] = []
  // Puts the time limits of requests into the test's hands. push returns the new length, so the
  // first controller gives 1 - 1 = 0, its own index, and its signal is handed out in place of a
  // timed one.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeouts[timeouts.push(new AbortController()) - 1]!.signal)
  onTestFinished(() => timeout.mockRestore())
  mac.backend.texts.misbehave({ only: /batches/, status: 'stall', times: 1 })
  const running = start(mac, dana)
  await mac.asked(/batches/)
  // The cancel fails at the backend, which would thus still accept a repeated batch. Not repeating
  // it is up to the Mac alone.
  mac.backend.texts.misbehave({ only: /_cancel/ })
  await mac.call('imessage:cancel-history-import')
  // splice(0) empties the list before the first abort, so time limits set up in response are not
  // aborted as well. The TimeoutError is what a real AbortSignal.timeout gives as its reason.
  for (const pending of timeouts.splice(0)) pending.abort(new DOMException('Too late', 'TimeoutError'))
  await running
  // Shows that the batch did time out. Without this, the empty store could just mean that nothing
  // had happened yet.
  await until(() => expect(mac.log).toContain('submit_history_batch timed out'))
  expect(mac.stored()).toEqual([])
})

it('works off its queue once it may, and drops what is no longer wanted', async () => {
  // Connected and verified, but sync has not been started, so the queue fills up without being
  // worked off.
  const mac = await PlayedMac.start()
  await mac.call('imessage:connect')
  await mac.call('imessage:verify-device')
  for (const handle of [dana, kofi, stranger]) await mac.turnOn(handle, 'include_earlier')
  await mac.turnOn(helen, 'new_only')
  await mac.turnOn('+12025550109', 'include_earlier')
  // New messages only, not on, no chat here, refused by the backend, and twice.
  for (const handle of [helen, ines, '+12025550109', stranger, kofi, kofi.toUpperCase(), dana]) await queue(mac, handle)
  // Seven entries wait and none has reached the backend as an import.
  expect(mac.imports()).toEqual([])

  await mac.call('imessage:start-sync')
  // What is left runs in the order it was queued. Kofi comes once, as the spelling in capitals
  // counts as the same handle.
  await until(() => expect(mac.imports()).toEqual([`${kofi} manual completed`, `${dana} manual completed`]))
  // The queue is kept in the settings, so finished and dropped entries must be gone from there
  // too, or they would come back later.
  await until(() => expect(JSON.stringify(mac.main.settings().get('imessage.history_import_queue'))).toContain('[]'))
  // Of the entries that are dropped, one is reported as a failure. The others go quietly.
  expect(progress(mac).filter(({ status }) => status === 'failed')).toHaveLength(1)
})

// Each trouble happens once, so the second attempt succeeds. A lost lease (409) is treated like a
// broken connection: it pauses the queue and does not fail the import.
it.each([
  ['the policy could not be read', { only: /sync_policy$/ }, 'ImessageSyncPolicyApiError'],
  ['the import was cut off', { only: /batches$/ }, 'ImportCutOffError'],
  ['the lease was lost on the way', { only: /batches$/, status: 409 }, 'ImportCutOffError']
])('tries again by itself when %s', async (_, trouble, cause) => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(rob, 'include_earlier')
  mac.backend.texts.misbehave({ ...trouble, times: 1 })
  await queue(mac, rob)
  await until(() => expect(mac.log).toContain(`History import queue paused: ${cause}`))
  // During the pause the entry stays in the list and no error is shown, since the import is still
  // expected to happen.
  expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [rob], error: null })
  await until(() => expect(mac.imports()).toEqual([`${rob} manual completed`]))
})

it('gives all imports their turns, whoever asked for them, and answers each when it is over', async () => {
  const mac = await PlayedMac.syncing()
  for (const handle of [dana, helen]) await mac.turnOn(handle, 'new_only')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const answered: string[] = []
  // Notes the order in which the four calls are answered, which need not be the order in which
  // they were made.
  const running = [dana, kofi, rob, helen].map((handle) => start(mac, handle).then(() => answered.push(handle)))
  await mac.asked(/batches/)
  await mac.turnOn(ines, 'include_earlier')
  await queue(mac, ines)
  // The import that is on counts as waiting until it has ended, so Dana still leads the list.
  // Ines, who came through the queue, stands in line with the rest.
  expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: true, ended: 0, waiting: [dana, kofi, rob, helen, ines] })
  // Turning Helen off withdraws her import at once. Her call is answered before the held batch is
  // released, which puts her first in the list of answers.
  await mac.call('imessage:disable-chat', mac.connectionId, await mac.revision(), rawHandle(helen))
  release()

  await Promise.all(running)
  expect(answered).toEqual([helen, dana, kofi, rob])
  const done = [dana, kofi, rob, ines].map((handle) => `${handle} manual completed`)
  await until(() => expect(mac.imports()).toEqual(done))
  const { synced_chats: chats } = await mac.call('imessage:get-sync-policy', mac.connectionId)
  // Chats stand in the order they were turned on. Ines was turned on by hand while Dana's import
  // was held; Kofi and Rob are turned on by their own imports when their turns come, so they
  // follow her.
  expect(chats.map(({ handle }) => handle)).toEqual([dana, ines, kofi, rob])
  // Helen's withdrawn import counts neither as ended nor as a conversation: five were asked for,
  // four remain.
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, ended: 4, waiting: [], conversations: 4 }))
})

it('imports each of two conversations with the same person', async () => {
  const mac = await PlayedMac.syncing()
  const olderChat = mac.messages.addChat(rob, { isSms: true })
  mac.messages.addMessage(rob, 'Is this still your number?')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = [`iMessage;-;${rob}`, olderChat].map((chatId) => startChat(mac, chatId, rob))
  await mac.asked(/batches/)
  // The same handle twice: entries are told apart by chat, not by person.
  expect(progress(mac).at(-1)?.run.waiting).toEqual([rob, rob])
  release()
  await Promise.all(running)
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, ended: 2, conversations: 2, accepted: 3 }))
  expect(mac.stored()).toHaveLength(3)
})

// An import chosen with start() lives no longer than the session it was chosen in, while an entry
// for a chat turned on with its earlier messages outlives all three interruptions.
it.each([
  ['a disconnect', (mac: PlayedMac) => mac.call('imessage:disconnect').then(() => mac.call('imessage:connect'))],
  ['a sign-out', (mac: PlayedMac) => mac.main.logout().then(() => mac.signIn(mac.ann))],
  ['a restart', (mac: PlayedMac) => mac.restart()]
])('uploads nothing after %s that was chosen before it, and turns none of it on', async (_, interrupt) => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(ines, 'include_earlier')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  // The interruption may make these calls fail, and an unhandled rejection would fail the test.
  for (const handle of [dana, kofi, rob]) start(mac, handle).catch(() => {})
  await mac.asked(/batches/)
  await queue(mac, ines)
  await interrupt(mac)
  release()
  // Dana's import had begun, so its record stays active at the backend with nobody to finish it.
  // Kofi and Rob have no record at all.
  await until(() => expect(mac.imports()).toEqual([`${dana} manual active`, `${ines} manual completed`]))
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [] }))
  const { synced_chats: chats } = await mac.call('imessage:get-sync-policy', mac.connectionId)
  // Dana was turned on when her import began, after Ines. Kofi and Rob never had their turn, so
  // their chats stay off.
  expect([chats.map(({ handle }) => handle), mac.imports().length]).toEqual([[ines, dana], 2])
})

it("imports for the next account while a request for the last one's import still hangs", async () => {
  const mac = await PlayedMac.syncing()
  mac.takeRequests()
  const release = mac.backend.texts.hold(firstOnly(/sync_policy$/))
  const left = start(mac, dana)
  await mac.asked(/sync_policy$/)
  await mac.main.logout()
  // Signing out answers the call, although its request is still held.
  await left
  mac.signIn(mac.ben)
  await mac.setUp()
  expect(await mac.call('imessage:get-history-import-state')).toBeNull()
  const running = start(mac, kofi)
  await until(() => expect(mac.imports()).toEqual([`${kofi} manual completed`]))
  await running
  // Rules out that Kofi's import got through merely because the hanging request had run into its
  // time limit.
  expect(mac.log).not.toContain('get_sync_policy timed out')
  release()
  // Takes longer than the answer that was held.
  await mac.call('imessage:list-eligible-conversations')
  // The late answer to Ann's request starts nothing under Ben's account.
  expect(mac.imports()).toEqual([`${kofi} manual completed`])
})

it('uploads nothing that was chosen before this Mac was disconnected from elsewhere', async () => {
  const mac = await PlayedMac.syncing()
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  for (const handle of [dana, kofi]) start(mac, handle).catch(() => {})
  await mac.asked(/batches/)
  mac.backend.texts.revoke(mac.ann)
  // The Mac learns of the revocation from its next heartbeat. Connecting again before that would
  // not test what happens to the waiting imports.
  mac.beat()
  await mac.reaches({ status: 'revoked' })
  await mac.call('imessage:connect')
  release()
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [] }))
  // Looks at Kofi alone, as Dana's import had already begun and has a record of its own.
  expect(mac.imports().filter((record) => record.startsWith(kofi))).toEqual([])
})

it('takes back with a cancel what still waits, and turns on none of it', async () => {
  const mac = await PlayedMac.syncing()
  // An import reads the policy before it turns its chat on or opens a record, so holding that
  // request catches both before they have left a trace.
  const release = mac.backend.texts.hold(/sync_policy$/)
  const running = [kofi, rob].map((handle) => start(mac, handle))
  await mac.asked(/sync_policy$/)
  await mac.call('imessage:cancel-history-import')
  release()
  await Promise.all(running)
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [], canceled: true }))
  expect([mac.imports(), (await mac.call('imessage:get-sync-policy', mac.connectionId)).synced_chats]).toEqual([[], []])
})

it('cancels what was chosen, and still imports a chat that was turned on with its earlier messages', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(ines, 'include_earlier')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = [dana, kofi].map((handle) => start(mac, handle))
  await mac.asked(/batches/)
  await queue(mac, ines)
  await mac.call('imessage:cancel-history-import')
  release()
  await Promise.all(running)
  // The cancel ends Dana's import and takes Kofi's out before it has a record. Ines's entry comes
  // from her chat's setting and not from this choice, so it goes on.
  await until(() => expect(mac.imports()).toEqual([`${dana} manual cancelled`, `${ines} manual completed`]))
  // The run still counts as canceled, though its last import was completed.
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [], canceled: true }))
})

it('cancels all chats that were turned on with their earlier messages when it is their turn', async () => {
  const mac = await PlayedMac.syncing()
  for (const handle of [dana, ines]) await mac.turnOn(handle, 'include_earlier')
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  for (const handle of [dana, ines]) await queue(mac, handle)
  await mac.asked(/batches/)
  await mac.call('imessage:cancel-history-import')
  release()
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [], canceled: true }))
  // Here the import that is on came through the queue itself, so the cancel takes the waiting
  // entry for Ines along, unlike in the test above. Having never begun, it leaves no record.
  expect(mac.imports()).toEqual([`${dana} manual cancelled`])
})

it('still says that imports were canceled when another one is asked for while the backend hears of it', async () => {
  const mac = await PlayedMac.syncing()
  const releaseBatch = mac.backend.texts.hold(firstOnly(/batches/))
  const releaseCancel = mac.backend.texts.hold(/_cancel/)
  const running = [start(mac, dana)]
  await mac.asked(/batches/)
  const cancelling = mac.call('imessage:cancel-history-import')
  await mac.asked(/_cancel/)
  // Kofi's import joins while the cancel is still on its way, so it belongs to the same run but is
  // not canceled.
  running.push(start(mac, kofi))
  releaseCancel()
  releaseBatch()
  await Promise.all([...running, cancelling])
  // Both imports count as ended. The 3 accepted texts are Kofi's, as Dana's held batch came after
  // her cancel.
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, ended: 2, canceled: true, accepted: 3 }))
})

it('says that an import was canceled when that was done elsewhere', async () => {
  const mac = await PlayedMac.syncing()
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = start(mac, dana)
  await mac.asked(/batches/)
  const imports = mac.backend.records.of('imessage_history_import')
  // Changes the record directly at the backend, so the Mac can learn of it just from the answer to
  // its own batch.
  imports.change(imports.all()[0]!.id, { status: 'cancelled' })
  release()
  await running
  await until(() => expect(progress(mac).at(-1)).toMatchObject({ status: 'cancelled', run: { isActive: false, canceled: true } }))
})

it('cancels an import that waits for another attempt, at the backend too', async () => {
  const mac = await PlayedMac.syncing()
  mac.backend.texts.misbehave({ only: /batches$/ })
  const running = start(mac, rob)
  // Between two attempts no import is on, yet the record at the backend is still open. A cancel
  // that dealt only with a running import would miss it.
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [rob] }))
  mac.backend.texts.misbehave()
  await mac.call('imessage:cancel-history-import')
  await running
  const end = { status: 'cancelled', run: { isActive: false, waiting: [], canceled: true, error: null } }
  await until(() => expect(progress(mac).at(-1)).toMatchObject(end))
  expect(mac.imports()).toEqual([`${rob} manual cancelled`])
})

it('goes on as soon as the connection is back, however far away the next attempt was', async () => {
  const mac = await PlayedMac.syncing()
  const { setTimeout: setTimer } = globalThis
  // Stretches delays of five seconds to an hour, so that the timer for the next attempt cannot
  // fire during the test. It calls the setTimeout saved above, since the replaced one would call
  // itself without end.
  const later = (run: () => void, ms?: number, ...values: []) => setTimer(run, ms === 5 * SECOND_MS ? HOUR_MS : ms, ...values)
  const timers = vi.spyOn(globalThis, 'setTimeout').mockImplementation(later as typeof setTimer)
  onTestFinished(() => timers.mockRestore())
  mac.backend.texts.misbehave({})
  const running = start(mac, rob)
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [rob] }))
  // Waits for each failed heartbeat to be counted before sending the next, so the last one is the
  // first to succeed and must set the import going.
  for (const failures of ['1 in a row', '2 in a row']) {
    mac.beat()
    await until(() => expect(mac.log).toContain(failures))
  }
  mac.backend.texts.misbehave()
  mac.beat()
  await running
  expect(mac.imports()).toEqual([`${rob} manual completed`])
})

it('turns no chat on for good under automatic sync, and takes back what waits when that ends', async () => {
  const mac = await PlayedMac.syncing()
  await mac.syncAutomatically()
  // Under automatic sync an import needs no chat of its own in the policy, so Rob's leaves the
  // list of chats empty.
  await start(mac, rob)
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = [dana, kofi].map((handle) => start(mac, handle))
  await mac.asked(/batches/)
  await mac.syncAutomatically(false)
  release()
  await Promise.all(running)
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [] }))
  // How Dana's import ends is left open, as it was on when automatic sync ended. Kofi's must not
  // appear.
  expect(mac.imports()).toEqual([`${rob} manual completed`, expect.stringContaining(dana)])
  expect((await mac.call('imessage:get-sync-policy', mac.connectionId)).synced_chats).toEqual([])
})

it.each([
  { what: 'their chats', choose: (mac: PlayedMac) => mac.turnOn(kofi), off: { synced_chats: [] } },
  { what: 'automatic sync', choose: (mac: PlayedMac) => mac.syncAutomatically(), off: { auto_sync_since: null } }
])('turns no chosen chat on again after $what went off elsewhere', async ({ choose, off }) => {
  const mac = await PlayedMac.syncing()
  await choose(mac)
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = [dana, kofi].map((handle) => start(mac, handle))
  await mac.asked(/batches/)
  const policies = mac.backend.records.of('imessage_policy')
  const policy = policies.get(mac.ann)!
  // Writes the policy as a change from another device would, with the next revision. The Mac is
  // not told and still has the old one when it comes to Kofi.
  policies.put({ ...policy, ...off, revision: policy.revision + 1 })
  release()
  await Promise.all(running)
  expect((await mac.call('imessage:get-sync-policy', mac.connectionId)).synced_chats).toEqual([])
  expect(mac.imports()).toEqual([expect.stringContaining(dana)])
})

it('no longer waits for a chat that is turned off in an outage of the imports', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(rob, 'include_earlier')
  mac.backend.texts.misbehave({ only: /batches$/ })
  await queue(mac, rob)
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [rob] }))
  await mac.call('imessage:disable-chat', mac.connectionId, await mac.revision(), rawHandle(rob))
  // Checked without waiting: the entry is gone as soon as the chat is off, not at the next
  // attempt.
  expect(progress(mac).at(-1)?.run.waiting).toEqual([])
})

it.each([
  ['in the list of chats', (mac: PlayedMac) => mac.turnOn(kofi, 'new_only')],
  [
    'to the question after a text',
    async (mac: PlayedMac) => {
      mac.receive(kofi, 'Are you there?')
      // The tick has to come first, as it is what raises the question that is answered next.
      await mac.tick()
      await mac.call('imessage:answer-prompt', { handle: kofi, answer: 'sync', historyMode: 'new_only' })
    }
  ]
])('uploads no earlier messages of a chosen chat after "New messages only" %s', async (_, answer) => {
  const mac = await PlayedMac.syncing()
  mac.backend.texts.misbehave({ only: /batches$/ })
  const running = [rob, kofi].map((handle) => start(mac, handle))
  await until(() => expect(progress(mac).at(-1)?.run).toMatchObject({ isActive: false, waiting: [rob, kofi] }))
  await answer(mac)
  mac.backend.texts.misbehave()
  await Promise.all(running)
  // The later answer overrides the earlier choice: Kofi's waiting import is withdrawn and leaves
  // no record, while Rob's goes on after the outage.
  expect(mac.imports()).toEqual([`${rob} manual completed`])
})

it.each(['new_only', 'off'])('ends an import that is on, under automatic sync too, when its chat is changed to %s', async (choice) => {
  const mac = await PlayedMac.syncing()
  await mac.syncAutomatically()
  await mac.turnOn(dana, 'include_earlier')
  const release = mac.backend.texts.hold(firstOnly(/batches/), { afterWork: true })
  const running = start(mac, dana)
  // The first batch is stored and its answer held, so the change falls in the middle of the
  // import, with 70 of 120 texts still to go.
  await until(() => expect(mac.stored()).toHaveLength(50))
  if (choice === 'new_only') await mac.turnOn(dana, choice)
  else await mac.call('imessage:disable-chat', mac.connectionId, await mac.revision(), rawHandle(dana))
  release()
  await running
  await until(() => expect(progress(mac).at(-1)).toMatchObject({ status: 'cancelled', run: { isActive: false, error: null } }))
  // Texts already stored stay; the change just keeps the remaining 70 from being sent. It ends as
  // cancelled and without an error, since it was the user's choice.
  expect([mac.imports(), mac.stored().length]).toEqual([[`${dana} manual cancelled`], 50])
})

it.each([
  {
    what: 'a disconnect that the backend does not hear of',
    stop: (mac: PlayedMac) => mac.call('imessage:disconnect'),
    comeBack: (mac: PlayedMac) => mac.call('imessage:connect')
  },
  {
    what: 'a change of account',
    stop: (mac: PlayedMac) => mac.main.logout().then(() => mac.signIn(mac.ben)),
    comeBack: (mac: PlayedMac) => mac.signIn(mac.ann)
  },
  {
    what: 'a quit',
    stop: (mac: PlayedMac) => mac.quit(),
    comeBack: (mac: PlayedMac) => mac.restart()
  }
])('sends nothing more after $what, and finishes the import afterwards', async ({ stop, comeBack }) => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana, 'include_earlier')
  // The backend goes on taking the Mac for connected, so it is the Mac itself that must stop
  // sending.
  mac.backend.texts.misbehave({ only: /_disconnect/ })
  const release = mac.backend.texts.hold(/batches/, { afterWork: true })
  await queue(mac, dana)
  await until(() => expect(mac.stored()).toHaveLength(50))
  await stop(mac)
  mac.takeRequests()
  release()
  // Takes longer than the answer that was held.
  await mac.call('imessage:list-eligible-conversations')
  // No request follows the released answer, and the Mac shows no import, while the record stays
  // active so that it can be taken up again.
  expect([mac.takeRequests(), mac.imports(), progress(mac).at(-1)?.status]).toEqual([[], [`${dana} manual active`], 'idle'])

  await comeBack(mac)
  await until(() => expect(mac.imports()).toEqual([`${dana} manual completed`]))
  // 120 and not 170: the 50 texts stored before the stop are not stored twice. None of them lands
  // in Ben's account, who was signed in meanwhile in one of the cases.
  expect([mac.stored().length, mac.stored(mac.ben)]).toEqual([120, []])
})
