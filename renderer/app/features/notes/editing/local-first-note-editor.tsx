import { CollabDocumentProvider, NoteCanvasEditor } from '#packages/editor/index.ts'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { cn } from '#packages/ui/index.ts'
import type { LocalNoteDraft } from '../drafts/local-note-draft.ts'
import { useDraftRelay } from '../drafts/use-draft-relay.ts'
import { useDraftFacts } from '../drafts/use-draft-facts.ts'
import { DraftSaveAlert } from './draft-save-alert.tsx'
import { NoteOffer } from './editor-controls.ts'
import { NOTE_HEIGHT } from './note-height.ts'
import { NotesUserProvider } from './notes-user-provider.tsx'

interface LocalFirstNoteEditorProps {
  /** Must be restored already. */
  draft: LocalNoteDraft
  /** The note of the draft's meeting, once the backend has it. */
  noteId?: string | null
  /** Whether the notes are on screen; only then does an empty draft take the focus. */
  isActive?: boolean
}

/** The editor of a draft. The user writes in the draft's own document, which joins its meeting's note as soon as there is one. */
export function LocalFirstNoteEditor({ draft, noteId, isActive = true }: LocalFirstNoteEditorProps) {
  const { meetingId } = useDraftFacts(draft)
  const retrySync = useDraftRelay(draft, noteId)
  // This editor hears of nobody else, so it tidies only a note that nobody else can be writing in.
  const isShared = !!(noteId || draft.getSnapshot().noteId)
  return (
    <div>
      <DraftSaveAlert draft={draft} onRetrySync={noteId ? retrySync : undefined} />
      <NotesUserProvider>
        <CollabDocumentProvider provider={draft.editorProvider} ydoc={draft.doc}>
          <NoteCanvasEditor
            provider={draft.editorProvider}
            ydoc={draft.doc}
            pictures={{ webAppUrl: WEBAPP_URL }}
            autoFocusOnEmpty={isActive}
            hideDragHandle
            normalizeLeadingEmptyParagraphs={!isShared}
            initializingFallback={null}
            className={cn(NOTE_HEIGHT, 'cursor-text')}
            footerContent={isActive && [draft.draftId, meetingId].map((id) => id && <NoteOffer key={id} noteOf={id} />)}
          />
        </CollabDocumentProvider>
      </NotesUserProvider>
    </div>
  )
}
