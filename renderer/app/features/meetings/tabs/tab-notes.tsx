import { translate } from '#packages/i18n/index.ts'
import { CollaborativeNoteEditor } from '../../notes/editing/collaborative-note-editor.tsx'
import { NoteOffer } from '../../notes/editing/editor-controls.ts'
import { NoteAhead } from '../../notes/editing/note-ahead.tsx'
import { PageNotice } from '../page/page-notice.tsx'
import { useLastKnown } from './use-last-known.ts'

/** What the user writes about a meeting. The note stays while a refetch loses it for a moment, so the tab serves one meeting only. */
export function TabNotes({ meetingId, noteId, onRetry }: { meetingId: string; noteId: string | undefined; onRetry: () => void }) {
  const activeNoteId = useLastKnown(noteId)
  return (
    <NoteAhead noteOf={meetingId}>
      {activeNoteId ? (
        <CollaborativeNoteEditor
          noteId={activeNoteId}
          autoFocusOnEmpty
          normalizeLeadingEmptyParagraphs
          footerContent={<NoteOffer noteOf={meetingId} />}
        />
      ) : (
        <PageNotice text={translate('desktop:meeting.notesNotAvailable', 'Meeting notes aren’t available yet.')} onAction={onRetry} />
      )}
    </NoteAhead>
  )
}
