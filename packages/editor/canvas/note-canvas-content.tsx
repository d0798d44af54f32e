/*
 * Draws the note's editable area together with the menus and toolbars that act on it. The editor
 * comes from the context, and nothing is drawn until it is there. Shared UI state flows back into
 * the markup: a drag changes the cursor, and a locked drag handle sets `data-block-menu` to
 * `open`.
 */
import { EditorContent } from '@tiptap/react'
import { lazy, Suspense } from 'react'
import { EmojiDropdownMenu } from '../menus/emoji/emoji-dropdown-menu.tsx'
import { LinkHoverPopover } from '../menus/link-hover/link-hover-popover.tsx'
import { SlashDropdownMenu } from '../menus/slash/slash-dropdown-menu.tsx'
import { TableExtendRowColumnButtons } from '../tables/handles/table-extend-buttons.tsx'
import { TableHandle } from '../tables/handles/table-handle.tsx'
import { TableCellSelectionOverlay } from '../tables/table-cell-selection-overlay.tsx'
import { useContextEditor } from '../ui/use-editor-instance.ts'
import { FloatingFormattingToolbar } from './floating-formatting-toolbar.tsx'
import { MobileToolbar } from './narrow-toolbar/mobile-toolbar.tsx'
import { useUiState } from './ui-state.ts'
import { useScrollToHashNode } from './use-scroll-to-hash-node.ts'

// Loaded only for a host that shows it.
const DragContextMenu = lazy(async () => ({ default: (await import('../menus/drag/drag-context-menu.tsx')).DragContextMenu }))

/** The document of a note, with every menu and toolbar that belongs to it. */
export function NoteCanvasContent({ hideDragHandle = false }: { hideDragHandle?: boolean }) {
  const editor = useContextEditor()
  const { isDragging, lockDragHandle } = useUiState(editor)
  useScrollToHashNode()
  // Stands below the hooks, since React needs the same hooks in the same order on each render,
  // with or without an editor.
  if (!editor) return null

  // The `Suspense` has no fallback and holds the drag menu alone, so the text and the other menus
  // are there while its code still loads.
  return (
    <>
      <EditorContent
        editor={editor}
        role="presentation"
        className="note-canvas-editor-content"
        data-block-menu={lockDragHandle ? 'open' : undefined}
        style={{ cursor: isDragging ? 'grabbing' : 'auto' }}
      >
        <Suspense>{!hideDragHandle && <DragContextMenu />}</Suspense>
        <EmojiDropdownMenu />
        <SlashDropdownMenu />
        <FloatingFormattingToolbar />
        <LinkHoverPopover editor={editor} />
        <TableHandle editor={editor} />
        <TableCellSelectionOverlay editor={editor} />
        <TableExtendRowColumnButtons editor={editor} />
      </EditorContent>
      <MobileToolbar />
    </>
  )
}
