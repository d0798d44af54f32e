import { useEffect } from 'react'
import * as Y from 'yjs'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { saveAllUnsentEdits } from '../documents/document-sessions.ts'
import { desktopDraftPersistence } from '../drafts/desktop-draft-persistence.ts'
import { SaveLoop } from '../drafts/save-loop.ts'
import { isOpened, offerKeeper } from './type-ahead.ts'
import type { KeptWords } from './words-ahead.ts'

/** The record of what a user has typed for a meeting's note. */
export function wordsOnDeviceKey(orgId: string, ownerId: string, meetingId: string): LocalNoteDraftKey {
  return { orgId, ownerId, draftId: `words-ahead-${meetingId}` }
}

const EVENT = 'words-ahead-event-'

/** The calendar event for which the words of a record were typed, if its meeting was still to be made then. */
export function eventOfWords({ draftId }: LocalNoteDraftKey): string | undefined {
  return draftId.startsWith(EVENT) ? draftId.slice(EVENT.length) : undefined
}

/** What the device has kept for a meeting's note. */
export async function loadWordsOnDevice(key: LocalNoteDraftKey): Promise<KeptWords | undefined> {
  const record = await desktopDraftPersistence.load(key)
  return record ? wordsIn(record.yjsStateBase64) : undefined
}

/** Keeps what is typed for a meeting's note on the device, among the drafts, until the note has come and has it. */
export function useWordsOnDevice(meetingId: string | null): void {
  const { id: ownerId, organization_id: orgId } = useCurrentUser()
  useEffect(
    () => (meetingId === null ? undefined : keepOnDevice(wordsOnDeviceKey(orgId, ownerId, meetingId), meetingId)),
    [orgId, ownerId, meetingId]
  )
}

/** Keeps what is typed for a calendar event on the device while its meeting is being made, and until the page of that does. */
export async function keepWordsOfEvent(orgId: string, ownerId: string, eventId: string): Promise<void> {
  const key = { orgId, ownerId, draftId: `${EVENT}${eventId}` }
  const write = (words: KeptWords | undefined) =>
    words ? desktopDraftPersistence.save(recordOf(key, eventId, words)) : window.desktopBridge.noteDraft.delete(key)
  const kept = await loadWordsOnDevice(key)
  if (isOpened(eventId)) offerKeeper(eventId, (words) => detach(write(words), 'save what is typed for an event'), kept)
}

function keepOnDevice(key: LocalNoteDraftKey, meetingId: string): () => void {
  const closing = new AbortController()
  let words: KeptWords | undefined
  const saves = new SaveLoop(
    () => (words ? desktopDraftPersistence.save(recordOf(key, meetingId, words)) : window.desktopBridge.noteDraft.delete(key)),
    () => {}
  )
  const flush = () => detach(saves.flush(), 'save what is typed for a note')

  function keep(latest: KeptWords | undefined): void {
    words = latest
    // The note has them as edits now, and the device gets those first.
    if (!latest) saveAllUnsentEdits()
    saves.queue()
  }

  async function restore(): Promise<void> {
    const kept = await loadWordsOnDevice(key)
    if (closing.signal.aborted) return
    const withdraw = offerKeeper(meetingId, keep, kept)
    closing.signal.addEventListener('abort', withdraw)
  }

  addEventListener('beforeunload', flush, { signal: closing.signal })
  detach(restore(), 'restore what was typed for a note')
  return () => {
    closing.abort()
    flush()
    saves.stop()
  }
}

function recordOf(key: LocalNoteDraftKey, meetingId: string, words: KeptWords) {
  const doc = new Y.Doc()
  for (const [name, value] of Object.entries(words)) doc.getMap('words').set(name, value)
  const now = Date.now()
  const yjsStateBase64 = Y.encodeStateAsUpdate(doc).toBase64()
  // Its note is not known yet. Without one the record would count as a new note, which has no meeting.
  return { version: 1 as const, ...key, title: '', createdAt: now, updatedAt: now, yjsStateBase64, noteId: meetingId }
}

function wordsIn(yjsStateBase64: string): KeptWords {
  const doc = new Y.Doc()
  Y.applyUpdate(doc, Uint8Array.fromBase64(yjsStateBase64))
  return doc.getMap('words').toJSON() as KeptWords
}
