/*
 * Follows a draft through saving, restart, damage, title pushes and provisioning, against a store
 * whose records the tests can read, cut short or refuse to write. Edits go in through the draft's
 * own document, title, identity and sync objects; the results are read from its snapshot and from
 * the stored record. Time moves on through `pass`, so checks made without it see what happened
 * synchronously.
 */
import { describe, expect, it, vi } from 'vitest'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../testing/notes-world.ts'
import { previewOf } from './draft-preview.ts'
import { evictAllLocalNoteDrafts, flushAllLocalNoteDraftSaves } from './draft-registry.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'
import { createLocalNoteDraft, getOrRestoreLocalNoteDraft } from './open-draft.ts'

const world = setUpNotesWorld()
const newDraft = () => createLocalNoteDraft('acme', 'ann')
const recordOf = ({ draftId }: LocalNoteDraft) => world.store.records.get(draftId)!
const storedText = (draft: LocalNoteDraft) => previewOf(recordOf(draft).yjsStateBase64)

/**
 * Eviction empties the memory but leaves the stored records, so the same id has to yield a draft
 * rebuilt from its record.
 */
async function afterRestart({ draftId }: LocalNoteDraft): Promise<LocalNoteDraft> {
  evictAllLocalNoteDrafts()
  const draft = getOrRestoreLocalNoteDraft('acme', 'ann', draftId)
  await draft.hydrate()
  return draft
}

describe('on the device', () => {
  it('is written at once, and all that is typed during a write shares the next', async () => {
    const draft = newDraft()
    // No time has passed since the draft was made, so the first write starts synchronously. Ids
    // and confirmations that are not set have no key in the record.
    expect(Object.keys(recordOf(draft)).join()).toBe('version,orgId,ownerId,draftId,title,createdAt,updatedAt,yjsStateBase64')
    for (const word of ['one', 'two', 'three']) type(draft.doc, word)
    expect(draft.getSnapshot().status).toBe('saving-locally')
    await pass(200)
    // Two writes: one from the creation, and one for the three words typed while it was under way.
    expect([world.store.save.mock.calls.length, storedText(draft), draft.getSnapshot().status]).toEqual([
      2,
      'one two three',
      'saved-locally'
    ])
  })

  it('leaves the page to whoever types in a long note, which takes it a while to write', async () => {
    const draft = newDraft()
    await pass(200)
    const { save } = world.store
    const write = save.getMockImplementation()!
    save.mockClear()
    save.mockImplementation((record) => {
      // Moving the clock inside the call makes each write seem to take 300 ms. Thirty keys may
      // then cause three writes at most, so the pause between writes has to grow with their cost.
      vi.setSystemTime(Date.now() + 300)
      return write(record)
    })
    for (let key = 0; key < 30; key++) {
      type(draft.doc, 'a')
      await pass(100)
    }
    expect(save.mock.calls.length).toBeLessThan(4)
    await pass(5000)
    // The preview puts spaces between separate pieces of text, so they are removed before
    // comparing.
    expect([storedText(draft).replaceAll(' ', ''), draft.getSnapshot().status]).toEqual(['a'.repeat(30), 'saved-locally'])
  })

  it.each([
    ['unload', () => void flushAllLocalNoteDraftSaves()],
    ['sign-out', evictAllLocalNoteDrafts]
  ])('does not wait for the write under way at %s', (_occasion, leave) => {
    // The write from the creation is still unfinished when `leave` runs, and nothing is awaited
    // afterwards: the last words must reach the store within the call itself.
    const draft = newDraft()
    type(draft.doc, 'last words')
    leave()
    expect(storedText(draft)).toBe('last words')
  })

  it('says that it is not saved while the disk is full, and saves by itself when there is room again', async () => {
    world.store.disk.isFull = true
    const draft = newDraft()
    type(draft.doc, 'precious')
    // The `catch` is attached at once, so the rejection becomes a plain value to compare instead
    // of an unhandled error.
    const durable = draft.whenLocallyDurable().catch((error: Error) => error.message)
    await pass(200)
    expect([draft.getSnapshot().status, await durable]).toEqual(['local-save-failed', 'No space left on device'])
    const flushed = flushAllLocalNoteDraftSaves()
    await pass(60_000)
    // False, because neither the device nor the backend has the word.
    expect(await flushed).toBe(false)
    // Over a minute of failed writes must bring fewer than ten attempts, yet the next one has to
    // come within the 31 seconds below.
    expect(world.store.save.mock.calls.length).toBeLessThan(10)

    world.store.disk.isFull = false
    await pass(31_000)
    expect([storedText(draft), draft.getSnapshot().error]).toEqual(['precious', null])
  })

  it('comes back whole, and counts as acknowledged only until the next key', async () => {
    const before = newDraft()
    // In UTF-8 this is 100,000 bytes, which tests both length and characters outside ASCII.
    const longText = 'ä'.repeat(50_000)
    type(before.doc, longText)
    before.title.set('Renewal')
    before.identity.setMeetingId('meeting')
    before.title.markSynced('Renewal', 5)
    before.identity.setNoteIdentity('note', 'view')
    // Confirming the current version, after the edits, is what makes the draft acknowledged.
    before.sync.markSyncedThrough(before.sync.localContentVersion)
    await pass(200)

    const draft = await afterRestart(before)
    expect(paragraphsOf(draft.doc)).toEqual([longText])
    // Only the status differs: the remote state is not restored and starts as idle, which reads as
    // saved locally.
    expect(draft.getSnapshot()).toEqual({ ...before.getSnapshot(), status: 'saved-locally' })
    type(draft.doc, 'more')
    // Restoring sets both version counters to 0. The new key raises the local one to 1, above the
    // acknowledged 0, and the record written for it drops `syncedAt`.
    expect([draft.sync.isAcknowledged, recordOf(draft).syncedAt]).toEqual([false, undefined])
  })

  it('never replaces a record that it has not read', async () => {
    const before = newDraft()
    type(before.doc, 'precious')
    await pass(200)
    const record = recordOf(before)
    // Twelve base64 characters still decode, to nine bytes, so it is the document inside that is
    // cut short.
    world.store.records.set(before.draftId, { ...record, yjsStateBase64: record.yjsStateBase64.slice(0, 12) })
    evictAllLocalNoteDrafts()
    world.store.save.mockClear()

    const draft = getOrRestoreLocalNoteDraft('acme', 'ann', before.draftId)
    // A change before the failed read, a confirmation after it and a flush each give a reason to
    // write, and none may overwrite the record.
    draft.title.set('Too early')
    await draft.hydrate()
    draft.title.markSynced('From the backend', 1)
    await flushAllLocalNoteDraftSaves()
    expect(draft.getSnapshot()).toMatchObject({ hydrationFailed: true, status: 'local-save-failed' })
    expect(world.store.save).not.toHaveBeenCalled()

    world.store.records.set(before.draftId, record)
    await draft.retryHydration()
    expect([paragraphsOf(draft.doc), draft.getSnapshot().error]).toEqual([['precious'], null])
  })
})

describe('its title', () => {
  // The local title was confirmed at 10. A time of 5 is stale and a blank title is ignored. The
  // default title is adopted only with a strictly newer time, so 10 and null leave "Mine" in place
  // while 11 replaces it.
  it.each([
    ['Theirs', 20, 'adopted', 'Theirs'],
    ['Theirs', 5, 'unchanged', 'Mine'],
    ['  ', 20, 'unchanged', 'Mine'],
    ['Untitled meeting', 10, 'unchanged', 'Mine'],
    ['Untitled meeting', null, 'unchanged', 'Mine'],
    ['Untitled meeting', 11, 'adopted', 'Untitled meeting']
  ])('confirmed at 10, meets "%s" of %s: %s', (title, updatedAt, outcome, result) => {
    const draft = newDraft()
    draft.title.set('Mine')
    // Before any confirmation the local title wins, whatever the server's time.
    expect(draft.title.reconcile({ title, updatedAt })).toBe('push-local')
    draft.title.markSynced('Mine', 10)
    expect([draft.title.reconcile({ title, updatedAt }), draft.getSnapshot().title]).toEqual([outcome, result])
    expect(draft.title.isUnsynced).toBe(false)
  })

  it('is pushed one at a time, after a failure too, and no more than needed', async () => {
    const draft = newDraft()
    const send = vi.fn(async () => ({ serverUpdatedAt: 1 })).mockRejectedValueOnce(new Error('offline'))
    draft.title.set('Mine')
    const first = draft.title.push(send)
    // Gives the first push its turn. Without this the later two would join it while it waits, and
    // be rejected with it.
    await Promise.resolve()
    const pushes = await Promise.allSettled([first, draft.title.push(send), draft.title.push(send)])
    expect(pushes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
    // Two sends for three pushes: the failed one, and one shared by the two that waited together.
    expect([send.mock.calls.length, draft.getSnapshot().titleSyncPending]).toEqual([2, false])
  })
})

it('is provisioned again only after a failure that allowed it', async () => {
  const draft = newDraft()
  const retryable = vi.fn(async () => {
    draft.provisioning.markRetryable()
    throw new Error('Busy')
  })
  // The second `begin` comes before the task has run and joins the first, so the task runs once.
  await Promise.allSettled([draft.provisioning.begin(retryable), draft.provisioning.begin(retryable)])
  // This only raises the attempt count. The next `begin` can start a new run because
  // `markRetryable` has dropped the old promise.
  draft.provisioning.requestRetry()
  expect(draft.getSnapshot()).toMatchObject({ provisioningAttempt: 1, provisioningBlocked: false, provisioningError: 'Busy' })

  const final = vi.fn(() => Promise.reject(new Error('Unknown outcome')))
  await expect(draft.provisioning.begin(final)).rejects.toThrow('Unknown outcome')
  // This failure was not marked retryable, so the request changes nothing: the count stays at 1,
  // and the next `begin` returns the same rejected promise without calling the task.
  draft.provisioning.requestRetry()
  await expect(draft.provisioning.begin(final)).rejects.toThrow('Unknown outcome')
  expect(draft.getSnapshot()).toMatchObject({ provisioningAttempt: 1, provisioningBlocked: true })
  expect([retryable.mock.calls.length, final.mock.calls.length]).toEqual([1, 1])
})
