import type { Extensions } from '@tiptap/core'
import { EditorContext } from '@tiptap/react'
import { LockIcon } from 'lucide-react'
import { useEffectEvent, useLayoutEffect, useMemo, useState, type PointerEvent, type ReactNode } from 'react'
import type { Doc } from 'yjs'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription } from '#packages/ui/index.ts'
import '../styles/editor.css'
import { joinClassNames } from '../ui/join-class-names.ts'
import { checkColleagues } from './collaboration/check-colleagues.ts'
import { anonymousUser, NO_COLLAB_USER, useCollabUser, type CollabUser } from './collaboration/collab-user.tsx'
import type { CollaborationProvider } from './collaboration/collaboration-provider.ts'
import { openSharedNote, type OpenNote } from './collaboration/open-shared-note.ts'
import { EditorSkeleton } from './editor-skeleton.tsx'
import { NoteCanvasContent } from './note-canvas-content.tsx'
import { noteExtensions } from './note-extensions.ts'
import type { PictureRules } from './nodes/image-source.ts'
import { useAutoFocusOnEmpty } from './use-auto-focus-on-empty.ts'
import { useLeadingBlankRemoval } from './use-leading-blank-removal.ts'

export interface NoteCanvasEditorProps {
  provider: CollaborationProvider
  /** Holds the whole note. Another document means another editor. */
  ydoc: Doc
  placeholder?: string
  /** The local user, where no `CollabUserProvider` stands above. */
  user?: CollabUser
  headerContent?: ReactNode
  contentAside?: ReactNode
  footerContent?: ReactNode
  /** Puts the caret into a note that has synced empty. */
  autoFocusOnEmpty?: boolean
  hideDragHandle?: boolean
  className?: string
  /** Shown until the editor exists: a skeleton when left out, nothing when `null`. */
  initializingFallback?: ReactNode
  /** Removes the empty paragraphs above the first content, once. */
  normalizeLeadingEmptyParagraphs?: boolean
  additionalExtensions?: Extensions
  /** Which pictures load by themselves. */
  pictures?: PictureRules
}

/** What takes a press of the pointer itself. */
const PRESSABLE =
  '[data-note-canvas-header], .drag-handle, [contenteditable="true"], a, button, input, textarea, select, [role="button"], [role="menuitem"], [role="option"]'

/** The editor of a shared note. Header, aside and footer reach it through the editor context. */
export function NoteCanvasEditor({ initializingFallback = <EditorSkeleton />, ...props }: NoteCanvasEditorProps) {
  const note = useOpenNote(props)
  return note ? <NoteCanvas {...props} {...note} /> : initializingFallback
}

function useOpenNote({ ydoc, provider, placeholder, pictures, user: givenUser, additionalExtensions = [] }: NoteCanvasEditorProps) {
  const { awareness } = provider
  const { user: providedUser } = useCollabUser()
  const [note, setNote] = useState<OpenNote & { ydoc: Doc }>()

  const currentExtensions = useEffectEvent(() => {
    const user = providedUser === NO_COLLAB_USER ? (givenUser ?? anonymousUser()) : providedUser
    return [...noteExtensions({ ydoc, provider, user, placeholder, pictures }), ...additionalExtensions]
  })

  useLayoutEffect(() => {
    const stopChecking = checkColleagues(awareness)
    const close = openSharedNote(ydoc, currentExtensions(), (opened) => setNote({ ...opened, ydoc }))
    return () => {
      close()
      stopChecking()
      setNote(undefined)
    }
  }, [ydoc, awareness])

  return note?.ydoc === ydoc ? note : undefined
}

function NoteCanvas({
  editor,
  isForeign,
  provider,
  headerContent,
  contentAside,
  footerContent,
  ...props
}: NoteCanvasEditorProps & OpenNote) {
  const context = useMemo(() => ({ editor }), [editor])
  useAutoFocusOnEmpty(editor, provider, props.autoFocusOnEmpty ?? false)
  useLeadingBlankRemoval(editor, provider.awareness, props.normalizeLeadingEmptyParagraphs ?? false)

  /** A press on the empty space around or below the text continues the note. */
  function continueNote(event: PointerEvent) {
    const { target, currentTarget } = event
    if (!editor.isEditable || event.button !== 0 || event.defaultPrevented) return
    // Popups are drawn elsewhere in the page, and their events still come by here.
    if (!(target instanceof Element) || !currentTarget.contains(target) || target.closest(PRESSABLE)) return
    event.preventDefault()
    editor.commands.focus('end')
  }

  return (
    <div className={joinClassNames('note-canvas-editor-wrapper', props.className)} onPointerDown={continueNote}>
      <EditorContext value={context}>
        {headerContent != null && <div data-note-canvas-header="">{headerContent}</div>}
        {isForeign && <ForeignNoteNotice />}
        {/* Always there, so that an aside that comes or goes does not take the document out of the page. */}
        <div className={contentAside ? 'note-canvas-editor-columns' : undefined}>
          <NoteCanvasContent key={editor.instanceId} hideDragHandle={props.hideDragHandle} />
          {contentAside}
        </div>
        {footerContent}
      </EditorContext>
    </div>
  )
}

function ForeignNoteNotice() {
  return (
    <Alert className="mb-4 bg-secondary text-secondary">
      <LockIcon />
      <AlertDescription>
        {translate(
          'pkg-editor:noteCanvasEditor.foreignContent',
          'This note has content that this version of the app can’t show. It is read-only here, so that nothing gets lost.'
        )}
      </AlertDescription>
    </Alert>
  )
}
