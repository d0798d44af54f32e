/*
 * Runs the repository against a real settings file in a temporary folder, with the clock held
 * still. A test seeds the list through one store and reads the result through a newly opened one,
 * so it sees what reached the disk and not what is still in memory. The cases cover saving and
 * deleting by identity, refusal of faulty records, damage that has to stay as it was, and the
 * choice of drafts that make room for others.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { SettingsStore } from '#native/settings-store/settings-store.ts'
import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { MAX_STATE_BYTES_BASE64 } from './local-note-draft.ts'
import { NoteDraftRepository, STORE_KEY } from './note-draft-repository.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const now = Date.parse('2026-03-02T09:00:00Z')

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'note-drafts-'))
  // Held at the same moment from which the synced drafts below count back, so a draft of exactly
  // 14 days sits right on the limit.
  vi.spyOn(Date, 'now').mockReturnValue(now)
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

/** What the app finds after a restart. */
const reopen = (): SettingsStore => new SettingsStore(join(folder, 'settings.json'), {})

/**
 * Writes past the repository, so a test can store what save() would refuse. The first store has to
 * finish before the second one opens the same file.
 */
async function repositoryWith(stored: unknown): Promise<NoteDraftRepository> {
  const store = reopen()
  store.set(STORE_KEY, stored as object)
  await store.whenSaved()
  return new NoteDraftRepository(reopen())
}

const storedIds = (): string[] => (reopen().get(STORE_KEY) as LocalNoteDraftRecord[]).map(({ draftId }) => draftId)

/**
 * The text begins with the draft's id, so mixed-up texts would show in a comparison. Whatever is
 * in `more` comes last and replaces the defaults.
 */
function draft(draftId: string, more: object = {}): LocalNoteDraftRecord {
  const text = `${draftId}${'a'.repeat(20_000)}`
  return { version: 1, orgId: 'acme', ownerId: 'ann', draftId, title: 'Call', createdAt: 1, updatedAt: 2, yjsStateBase64: text, ...more }
}

it('has a draft on the disk once the save has settled, and only once', async () => {
  const repository = new NoteDraftRepository(reopen())
  await repository.save(draft('first'))
  await repository.save(draft('second'))
  await repository.save(draft('first', { title: 'Renewal', updatedAt: 3 }))
  // Saving takes the old entry out and appends the new one: first, second becomes second, first.
  expect(storedIds()).toEqual(['second', 'first'])
  expect(new NoteDraftRepository(reopen()).load(draft('first'))).toEqual(draft('first', { title: 'Renewal', updatedAt: 3 }))
  expect(repository.load(draft('first', { ownerId: 'ben' }))).toBeUndefined()

  await repository.delete(draft('first', { ownerId: 'ben' }))
  await repository.delete(draft('first'))
  expect(storedIds()).toEqual(['second'])
})

it.each([
  { meetingId: null },
  { draftId: '' },
  { draftId: 'd'.repeat(201) },
  { version: 2 },
  { updatedAt: Infinity },
  { yjsStateBase64: 'a'.repeat(MAX_STATE_BYTES_BASE64 + 1) }
])('refuses a record that breaks a rule, and stores nothing of it (%#)', async (fault) => {
  // Where the fault leaves the draftId alone, the refused record has the identity of the stored
  // one, which must be neither replaced nor lost.
  const repository = await repositoryWith([draft('first')])
  await expect(repository.save(draft('first', fault))).rejects.toThrow('Invalid local note draft')
  expect(new NoteDraftRepository(reopen()).load(draft('first'))).toEqual(draft('first'))
})

describe('damage', () => {
  // Only the text is missing. The entry is still found by its key and then fails as a record,
  // whereas 'not a draft' matches no key and is passed over.
  const damaged = { ...draft('damaged'), yjsStateBase64: undefined }

  it('is reported for the one draft and never spreads to the others', async () => {
    const repository = await repositoryWith(['not a draft', damaged, draft('whole')])
    expect(() => repository.load(draft('damaged'))).toThrow('Stored local note draft is corrupted')
    expect(repository.load(draft('whole'))).toEqual(draft('whole'))
    await repository.save(draft('new'))
    expect(reopen().get(STORE_KEY)).toMatchObject(['not a draft', { draftId: 'damaged' }, { draftId: 'whole' }, { draftId: 'new' }])
  })

  it('is never written over, nor removed', async () => {
    const repository = await repositoryWith([damaged])
    // The error is thrown while the new list is being worked out, so there is nothing to store in
    // place of the old one.
    await expect(repository.save(draft('damaged'))).rejects.toThrow('Stored local note draft is corrupted')
    await expect(repository.delete(draft('damaged'))).rejects.toThrow('Stored local note draft is corrupted')
    expect(reopen().get(STORE_KEY)).toMatchObject([{ draftId: 'damaged' }])
  })

  it('of the whole list stops every change of it', async () => {
    // A missing list counts as empty, but an object where the array should be is an error for
    // reading and changing alike.
    const repository = await repositoryWith({ drafts: [] })
    expect(() => repository.load(draft('a'))).toThrow('Local note draft store is corrupted')
    await expect(repository.save(draft('a'))).rejects.toThrow('Local note draft store is corrupted')
    await expect(repository.delete(draft('a'))).rejects.toThrow('Local note draft store is corrupted')
    expect(reopen().get(STORE_KEY)).toEqual({ drafts: [] })
  })

  it('cannot make a save choose between two drafts of one identity', async () => {
    // Both twins are readable, so it is their number that stops the save.
    const repository = await repositoryWith([draft('twin'), draft('twin', { title: 'Other' })])
    await expect(repository.save(draft('twin'))).rejects.toThrow('Duplicate stored local note draft identity')
  })
})

describe('room', () => {
  const synced = (index: number, daysAgo: number) => draft(`synced ${index}`, { yjsStateBase64: '', syncedAt: now - daysAgo * DAY_MS })
  const unsynced = (index: number) => draft(`unsynced ${index}`, { yjsStateBase64: '' })

  it('is made of synced drafts: those older than two weeks, and the oldest beyond 200', async () => {
    const recent = Array.from({ length: 200 }, (_, index) => synced(index, index === 70 ? 13 : 1))
    const repository = await repositoryWith([synced(998, 15), ...recent, synced(999, 14)])
    // The save makes 203 entries. Those of 15 and of exactly 14 days go by age, which leaves 201,
    // one too many; number 70, at 13 days the oldest synced one, goes as well, though it stands in
    // the middle of the list.
    await repository.save(draft('new'))
    expect(storedIds()).toEqual([...recent.map(({ draftId }) => draftId).filter((id) => id !== 'synced 70'), 'new'])
  })

  it('is never made of a draft that the backend lacks, nor of the one being saved', async () => {
    const repository = await repositoryWith(Array.from({ length: 201 }, (_, index) => unsynced(index)))
    // With 202 entries the list is two over the limit, yet nothing can go: 201 were never synced,
    // and the only synced one, though 20 days old, is the one being saved.
    await repository.save(synced(1, 20))
    expect(storedIds()).toHaveLength(202)
    expect(storedIds().at(-1)).toBe('synced 1')
  })
})
