import { useEffect } from 'react'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import type { DraftFacts } from '../../../notes/drafts/use-draft-facts.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../../notes/drafts/draft-title.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { parseServerTimestamp, renameMeeting, showTitleInRecording, tellUnsavedTitle } from '../rename-meeting.ts'

/** The title of a draft, kept in step with that of its meeting in both directions. */
export function useDraftTitle(draft: LocalNoteDraft, { meetingId, title, titleSyncPending }: DraftFacts, meeting: Meeting | undefined) {
  const serverTitle = meeting?.title
  const updatedAt = parseServerTimestamp(meeting?.updated_at)
  useEffect(() => {
    if (!meetingId || typeof serverTitle !== 'string') return
    const outcome = draft.title.reconcile({ title: serverTitle, updatedAt })
    if (outcome === 'push-local') pushTitleQuietly(draft)
    if (outcome === 'adopted') showTitleInRecording(meetingId, draft.getSnapshot().title)
  }, [draft, meetingId, serverTitle, updatedAt])

  useEffect(() => {
    if (!titleSyncPending) return
    const ending = new AbortController()
    for (const event of ['online', 'focus']) window.addEventListener(event, () => pushTitleQuietly(draft), { signal: ending.signal })
    return () => ending.abort()
  }, [draft, titleSyncPending])

  /** Resolves when the draft has it, which keeps it on the device. A backend that takes its time holds up no later title. */
  async function saveTitle(text: string): Promise<void> {
    draft.title.set(text.trim() || DEFAULT_LOCAL_NOTE_TITLE)
    pushTitle(draft).catch(tellUnsavedTitle)
  }

  const isUntitled = !titleSyncPending && title === DEFAULT_LOCAL_NOTE_TITLE
  return { displayTitle: (isUntitled && serverTitle?.trim()) || title, saveTitle }
}

/** A title that does not get through stays pending, and goes with the next try. */
export function pushTitleQuietly(draft: LocalNoteDraft): void {
  pushTitle(draft).catch((error: unknown) => console.warn('The title of a note was not sent:', error))
}

async function pushTitle(draft: LocalNoteDraft): Promise<void> {
  const { meetingId } = draft.getSnapshot()
  if (meetingId) await draft.title.push((title) => renameMeeting(meetingId, title))
}
