/*
 * Calls the draft handlers through their page channels, as a page would, while the stored session
 * changes between users and organisations. All tests share one user data folder and nothing
 * empties it between them, so what one test leaves behind is still there for the next.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { clearStoredSession, storeSession } from '../session/stored-session.ts'
import { setCurrentMainWindow } from '../main-window/current-main-window.ts'
import { registerNoteDraftHandlers } from './note-draft-handlers.ts'

app.setPath('userData', mkdtempSync(join(tmpdir(), 'note-draft-handlers-')))
/**
 * An empty object is enough for a page here: the calls name the same object that the current main
 * window holds.
 */
const page = {} as Page
setCurrentMainWindow({ page } as AppWindow)
registerNoteDraftHandlers()
const call = (channel: string, payload: unknown) => pageChannels.invoke({ page }, channel, [payload])

const key = { orgId: 'acme', ownerId: 'ann', draftId: 'd1' }
const draft = { ...key, version: 1, title: 'Call', createdAt: 1, updatedAt: 7, yjsStateBase64: '' }
const refusal = { success: false, error: 'Local note draft scope does not match the session' }

beforeEach(() => storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' }))

it('keeps the drafts of the signed-in user', async () => {
  // `savedAt` is the draft's own `updatedAt`, not the time of the call.
  expect(await call('note-draft:save', draft)).toEqual({ success: true, savedAt: 7 })
  expect(await call('note-draft:load', key)).toEqual(draft)
  // The ids fit the session here, so the wrong title is what gets refused. In the next test null
  // gets the scope refusal instead: the scope is checked before the form.
  expect(await call('note-draft:save', { ...draft, title: 5 })).toEqual({ success: false, error: 'Invalid local note draft' })
  await call('note-draft:delete', key)
  expect(await call('note-draft:load', key)).toBeNull()
})

it('keeps them from everybody else', async () => {
  await call('note-draft:save', draft)
  expect(await call('note-draft:save', { ...draft, ownerId: 'ben' })).toEqual(refusal)
  expect(await call('note-draft:save', null)).toEqual(refusal)

  storeSession({ token: 't2', userId: 'ann', orgId: 'other', userEmail: '' })
  expect(await call('note-draft:load', key)).toBeNull()
  // Deleting with a key of another organisation changes nothing; the load at the end of this test
  // still finds the draft.
  await call('note-draft:delete', key)
  clearStoredSession()
  expect(await call('note-draft:load', key)).toBeNull()
  // What their user typed last may still be on its way.
  expect(await call('note-draft:save', { ...draft, orgId: 'other' })).toEqual({ success: true, savedAt: 7 })
  // Without a session, missing ids must not pass as equal to ids that are missing too.
  expect(await call('note-draft:save', { ...draft, orgId: undefined, ownerId: undefined })).toEqual(refusal)

  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  // The save for `other` used the same `draftId` and has not replaced this draft, so all three ids
  // together tell drafts apart.
  expect(await call('note-draft:load', key)).toEqual(draft)
})

it('lists the user’s own drafts whose text or title the backend lacks, long ones whole', async () => {
  storeSession({ token: 't2', userId: 'ben', orgId: 'acme', userEmail: '' })
  await call('note-draft:save', { ...draft, ownerId: 'ben', draftId: 'ben’s' })
  // A user not seen before, as the previous test leaves drafts of `ann` in the folder.
  storeSession({ token: 't3', userId: 'cleo', orgId: 'acme', userEmail: '' })
  const own = { ...draft, ownerId: 'cleo' }
  const unsent = { ...own, draftId: 'unsent', yjsStateBase64: 'A'.repeat(100_000) }
  // Both of these were synced long after their `updatedAt` of 7, so only the title can tell them
  // apart: `Before` differs from `Call` and is still to be sent.
  const renamed = { ...own, draftId: 'renamed', syncedAt: Date.now(), syncedTitle: 'Before' }
  const synced = { ...own, draftId: 'synced', syncedAt: Date.now(), syncedTitle: 'Call' }
  for (const record of [unsent, renamed, synced]) await call('note-draft:save', record)
  expect(await call('note-draft:list-unsent', undefined)).toEqual([unsent, renamed])
})
