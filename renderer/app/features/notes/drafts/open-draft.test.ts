/*
 * Takes drafts through their life on the device: made, bound to a meeting, dropped from memory and
 * found again by an address. Drafts come from `draftSaying`, leave through `showAndLeave` or
 * `evictAllLocalNoteDrafts`, and are looked for with `openMeeting`, which runs the route hook for
 * a signed-in user. The tests work on `world`, whose `store.records` plays the device, so that
 * they can clear or damage what a later opening reads. Time moves on with `pass`, which lets saves
 * and restores finish before an assertion looks at them.
 */
import { render, renderHook, screen } from '@testing-library/react'
import { createElement } from 'react'
import { expect, it } from 'vitest'
import { Toaster } from '#packages/ui/index.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { bindLocalDraftToMeeting, evictAllLocalNoteDrafts, getLoadedLocalNoteDraftTitleForMeeting } from './draft-registry.ts'
import { meetingRouteIdForLocalDraft } from './draft-route.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'
import { createLocalNoteDraft, getLocalNoteDraftForMeetingRoute } from './open-draft.ts'
import { useUnsyncedDrafts } from './use-unsynced-drafts.ts'
import { useLocalNoteDraftLifecycle } from './use-local-note-draft-lifecycle.ts'
import { useMeetingRouteDraft } from './use-meeting-route-draft.ts'

const world = setUpNotesWorld()

function draftSaying(text: string, meetingId?: string): LocalNoteDraft {
  const draft = createLocalNoteDraft('acme', 'ann')
  type(draft.doc, text)
  if (meetingId) bindLocalDraftToMeeting(draft, meetingId)
  return draft
}

/**
 * Mounts the page's hook and unmounts it at once, then waits long enough for a draft that nobody
 * needs to be gone from memory.
 */
async function showAndLeave(draft: LocalNoteDraft): Promise<void> {
  renderHook(() => useLocalNoteDraftLifecycle(draft)).unmount()
  await pass(21_000)
}

/**
 * Hands back the live `result`, not its value, so that `current` also shows what a later retry
 * changes.
 */
async function openMeeting(meetingId: string, draftId?: string) {
  const { result } = renderHook(() => useMeetingRouteDraft(meetingId, draftId), { wrapper: SignedIn })
  await pass(200)
  return result
}

it('finds a draft by both of its addresses, for its owner only', () => {
  const draft = draftSaying('Hello', 'meeting')
  // A draft keeps its first meeting: this second binding must not make it answer to 'another'.
  bindLocalDraftToMeeting(draft, 'another')
  expect(getLocalNoteDraftForMeetingRoute('acme', 'ann', meetingRouteIdForLocalDraft(draft.draftId))).toBe(draft)
  expect(getLocalNoteDraftForMeetingRoute('acme', 'ann', 'meeting')).toBe(draft)
  expect(getLocalNoteDraftForMeetingRoute('acme', 'ann', 'another')).toBeNull()
  expect(getLocalNoteDraftForMeetingRoute('acme', 'bob', 'meeting')).toBeNull()
})

it('lets a draft go only when the backend has all of it and it records nothing', async () => {
  const draft = draftSaying('Hello', 'meeting')
  const isLoaded = () => getLoadedLocalNoteDraftTitleForMeeting('meeting') !== null
  await showAndLeave(draft)
  expect(isLoaded()).toBe(true)
  // The backend now has everything, but `isEvictable` also wants no session id, so the draft still
  // stays until the session is cleared.
  draft.sync.markSyncedThrough(draft.sync.localContentVersion)
  draft.identity.setSessionId('session')
  await showAndLeave(draft)
  expect(isLoaded()).toBe(true)
  draft.identity.clearSessionAfterConfirmedEnd('session')
  await showAndLeave(draft)
  expect(isLoaded()).toBe(false)
  expect((await openMeeting('meeting')).current.state).toBe('found')
})

it('opens a meeting without its draft once the device has pruned that', async () => {
  const draft = draftSaying('Hello', 'meeting')
  draft.sync.markSyncedThrough(draft.sync.localContentVersion)
  await showAndLeave(draft)
  world.store.records.clear()
  // The size matters as much as the state: hydrating a draft without a record ends in
  // `initializeNew`, which would save an empty note. So the record has to be looked up before any
  // draft is made for it.
  expect([(await openMeeting('meeting')).current.state, world.store.records.size]).toEqual(['none', 0])
})

it('leads back to words that never reached the backend, after a restart and from any address', async () => {
  const { draftId } = draftSaying('Typed offline', 'meeting')
  // Typing once brings `localContentVersion` to 1, so 1 covers the whole text.
  draftSaying('Sent', 'synced meeting').sync.markSyncedThrough(1)
  // Stands for the restart. No time has passed since the typing, so the first, still empty write
  // is under way, and the words get to the store only through the flush on release.
  evictAllLocalNoteDrafts()
  expect((await openMeeting('synced meeting')).current.state).toBe('none')
  // The id alone is not enough: the record names 'meeting', and a draft is restored only for the
  // meeting in its record.
  expect((await openMeeting('other meeting', draftId)).current.state).toBe('none')

  world.store.load.mockRejectedValueOnce(new Error('Stored local note draft is corrupted'))
  // The store refuses just one read, so the retry below finds the record intact.
  const route = await openMeeting('meeting')
  expect(route.current.state).toBe('failed')
  if (route.current.state === 'failed') route.current.retry()
  await pass(200)
  expect(route.current.state === 'found' && paragraphsOf(route.current.draft.doc)).toEqual(['Typed offline'])
})

it('says so when those words are damaged, and opens the meeting without them', async () => {
  const { draftId } = draftSaying('Typed offline', 'meeting')
  evictAllLocalNoteDrafts()
  // Only the text is replaced; `meetingId` stays, so the record is still found for this meeting.
  const damaged = { ...world.store.records.get(draftId)!, yjsStateBase64: 'AQXXXX' }
  world.store.records.set(draftId, damaged)
  render(createElement(Toaster))
  expect((await openMeeting('meeting')).current.state).toBe('none')
  expect(screen.queryByText('Your latest edits to this note are not saved')).not.toBeNull()
  // Compares by identity: nothing has written over the damaged record, not even with an equal
  // copy.
  expect(world.store.records.get(draftId)).toBe(damaged)
})

it('lists the notes that have words that no note at the backend has', async () => {
  await import('./draft-preview.ts')
  createLocalNoteDraft('acme', 'ann')
  draftSaying('Has joined its note', 'meeting').identity.setNoteIdentity('note', 'view')
  draftSaying('Has only a meeting', 'other')
  // Sets the last draft apart in time from the others, as the list is expected to put it first.
  await pass(10)
  const { draftId, title } = draftSaying('Call Bob back')
  title.set('Renewal')
  await pass(500)

  const { result } = renderHook(useUnsyncedDrafts, { wrapper: SignedIn })
  // An array must match in length too, so this also proves that the empty draft and the one with a
  // note are left out.
  await expect
    .poll(() => pass(10).then(() => result.current))
    .toMatchObject([{ draftId, title: 'Renewal', preview: 'Call Bob back' }, { preview: 'Has only a meeting' }])
})
