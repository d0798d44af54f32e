import type { AnyExtension } from '@tiptap/core'
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'
import type * as Y from 'yjs'
import { CollabDocumentProvider, NoteCanvasEditor } from '#packages/editor/index.ts'
import { translate } from '#packages/i18n/index.ts'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { cn } from '#packages/ui/index.ts'
import type { DocumentSnapshot } from '../documents/collaborative-document-session.ts'
import { useCollaborativeDocumentManager } from '../documents/use-collaborative-document-manager.ts'
import { NoteContentSkeleton } from '../note-content-skeleton.tsx'
import { useNoteProvidersStore } from '../room/note-providers-store.ts'
import { ContentPresenceProbe, EditorWithEditableControl, RetryFocusOnEmpty } from './editor-controls.ts'
import { NoteAlert } from './note-alert.tsx'
import { NOTE_HEIGHT } from './note-height.ts'
import { NotesUserProvider } from './notes-user-provider.tsx'
import { useStableRenderReport } from './use-stable-render-report.ts'

interface CollaborativeNoteEditorProps {
  noteId?: string | null
  /** Without it, the view that holds the user's notes. */
  viewId?: string | null
  placeholder?: string
  /** Called after each of the user's own changes. */
  onEdit?: () => void
  /** Shows `contentFallback`, and lets nothing be typed, until the note has content. */
  waitForContent?: boolean
  contentFallback?: ReactNode
  /** Stands after the text, where the editor can be reached. */
  footerContent?: ReactNode
  additionalExtensions?: AnyExtension[]
  /** For a text that a model wrote. */
  asksForPictures?: boolean
  className?: string
  editable?: boolean
  autoFocusOnEmpty?: boolean
  normalizeLeadingEmptyParagraphs?: boolean
  /** Called whenever the note is found to have content. */
  onContentVisible?: () => void
}

/** Shows and edits one view of a note, together with everybody else who has it open. */
export function CollaborativeNoteEditor(props: CollaborativeNoteEditorProps) {
  const { noteId, viewId, className } = props
  const noteIdentity = `${noteId}::${viewId ?? ''}`
  if (noteId) return <NoteViewEditor key={noteIdentity} {...props} noteId={noteId} />
  return (
    <div className={cn('flex min-h-50 items-center justify-center text-secondary', className)}>
      {translate('desktop:notes.noneSelected', 'No note selected')}
    </div>
  )
}

function NoteViewEditor({ noteId, viewId, editable = true, ...props }: CollaborativeNoteEditorProps & { noteId: string }) {
  const { yjsDoc, provider, hasSyncedOnce, error, unsentEdits, retry, ...room } = useCollaborativeDocumentManager({ noteId, viewId })
  // Where the room only lets the user read, the right to write may come later.
  const canRetry = room.isRetryable || room.connectionStatus === 'connected'
  const [hasContent, setHasContent] = useState(false)
  // Once it is there, the text stays on the screen whatever becomes of the connection.
  const isLoaded = hasSyncedOnce && yjsDoc !== null && provider !== null
  // What has been emptied can be written anew; only a text that is on its way is waited for all the same.
  const isUntouched = !yjsDoc?.store.clients.size
  const isWaiting = !!props.waitForContent && !hasContent && (isUntouched || !!props.contentFallback)
  const canType = editable && !isWaiting && room.isRetryable
  const takesFocus = canType && !!props.autoFocusOnEmpty

  useStableRenderReport(isLoaded && !isWaiting)
  useLocalEditCallback(editable ? yjsDoc : null, props.onEdit)
  useEffect(() => {
    if (!viewId || !provider) return
    const { registerProvider, unregisterProvider } = useNoteProvidersStore.getState()
    registerProvider(noteId, viewId, provider)
    return () => unregisterProvider(noteId, viewId)
  }, [noteId, viewId, provider])

  const skeleton = <NoteContentSkeleton className="min-h-100" label={translate('desktop:notes.loadingContent', 'Loading note content')} />
  const onContentPresent = () => {
    setHasContent(true)
    props.onContentVisible?.()
  }

  return (
    <div className={cn('relative', props.className)}>
      {error && (
        <NoteAlert variant="destructive" title={error} description={fateOfEdits(unsentEdits)} onAction={canRetry ? retry : undefined} />
      )}
      {!isLoaded && !error && skeleton}
      {isLoaded &&
        isWaiting &&
        (props.contentFallback ?? (
          <p className="py-1 text-small text-secondary">{translate('desktop:notes.nothingYet', 'There is nothing here yet.')}</p>
        ))}
      {isLoaded && (
        <div className={cn(isWaiting && 'pointer-events-none invisible absolute inset-0 overflow-hidden')}>
          <NotesUserProvider>
            <CollabDocumentProvider provider={provider} ydoc={yjsDoc}>
              <NoteCanvasEditor
                provider={provider}
                ydoc={yjsDoc}
                placeholder={props.placeholder}
                autoFocusOnEmpty={takesFocus}
                hideDragHandle
                normalizeLeadingEmptyParagraphs={props.normalizeLeadingEmptyParagraphs}
                additionalExtensions={props.additionalExtensions}
                pictures={{ webAppUrl: WEBAPP_URL, asksFirst: props.asksForPictures }}
                initializingFallback={skeleton}
                className={cn(NOTE_HEIGHT, canType && 'cursor-text')}
                footerContent={
                  <>
                    <EditorWithEditableControl editable={canType} />
                    <RetryFocusOnEmpty enabled={takesFocus} />
                    <ContentPresenceProbe onContentPresent={onContentPresent} />
                    {props.footerContent}
                  </>
                }
              />
            </CollabDocumentProvider>
          </NotesUserProvider>
        </div>
      )}
    </div>
  )
}

function fateOfEdits(unsentEdits: DocumentSnapshot['unsentEdits']): string | undefined {
  if (unsentEdits === 'none') return undefined
  return unsentEdits === 'on-device'
    ? translate('desktop:notes.unsentEdits.onDevice', 'Your latest edits are not saved to Kiroa yet, only on this device.')
    : translate('desktop:notes.unsentEdits.inMemory', 'Your latest edits are not saved. Keep Kiroa open, or copy them.')
}

function useLocalEditCallback(doc: Y.Doc | null, onEdit: (() => void) | undefined): void {
  const report = useEffectEvent(() => {
    try {
      onEdit?.()
    } catch {
      // A listener's failure must not break the user's edit.
    }
  })
  useEffect(() => {
    const listener = (_update: Uint8Array, _origin: unknown, _doc: Y.Doc, { local }: Y.Transaction) => local && report()
    doc?.on('update', listener)
    return () => doc?.off('update', listener)
  }, [doc])
}
