/*
 * Places a small button group beside the hovered block and coordinates its three uses: inserting,
 * dragging and opening a menu. DragHandle reports the block under the pointer, and that node and
 * position feed the insert button and the grip. Pressing the grip selects the block first, so the
 * menu entries that open on the click find it as the selection. While the menu is open the handle
 * is locked to its block, and while a block is dragged the window scrolls at its edges.
 */
import { offset } from '@floating-ui/react'
import { isTextSelection, type Editor } from '@tiptap/core'
import { DragHandle, type DragHandleProps } from '@tiptap/extension-drag-handle-react'
import type { Node } from '@tiptap/pm/model'
import { useEditorState } from '@tiptap/react'
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { useIsNarrowViewport } from '#packages/ui/index.ts'
import { SlashCommandTriggerButton } from '../../actions/blocks/slash-command-trigger.tsx'
import { useUiState } from '../../canvas/ui-state.ts'
import { selectNodeAndHideToolbar } from '../../document/move-selection.ts'
import { isValidPosition } from '../../document/node-target.ts'
import { GripVerticalIcon } from '../../ui/icons.ts'
import { Button, ButtonGroup } from '../../ui/primitives/button.tsx'
import { EditorCombobox, EditorComboboxList, EditorMenu, EditorMenuButton, EditorMenuContent } from '../../ui/primitives/menu.tsx'
import { VISUALLY_HIDDEN_STYLE } from '../../ui/primitives/visually-hidden.ts'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { DragMenuEntries } from './drag-menu-entries.tsx'
import { useDragAutoScroll } from './use-drag-auto-scroll.ts'

/**
 * Taller blocks count as having several lines. A block of 30 px with a handle of 24 px gets a
 * cross offset of (30 − 24) / 2 = 3, and a block of 60 px gets 0.
 */
const ONE_LINE_HEIGHT = 40

/** Centred on a block of one line, and at the top of a taller one. */
const POSITION: DragHandleProps['computePositionConfig'] = {
  strategy: 'fixed',
  middleware: [
    offset(({ rects: { reference, floating } }) => ({
      mainAxis: 8,
      crossAxis: reference.height > ONE_LINE_HEIGHT ? 0 : (reference.height - floating.height) / 2
    }))
  ]
}

/**
 * Text selected inside a code block doesn't count, so the handle stays visible there.
 */
const hasNonEmptyTextSelection = ({ state: { selection } }: Editor) =>
  isTextSelection(selection) && !selection.empty && !selection.$from.parent.type.spec.code

/**
 * Sends a transaction that carries only this meta entry, which leaves the document and the
 * selection as they are.
 */
const hideHandle = (editor: Editor) => editor.commands.setMeta('hideDragHandle', true)

/**
 * Props from the caller are spread after the ones set here, so a handler such as onNodeChange
 * replaces the built-in one and the hovered block is no longer tracked.
 */
interface DragContextMenuProps extends Omit<DragHandleProps, 'editor' | 'children'> {
  editor?: Editor | null
  withSlashCommandTrigger?: boolean
  mobileBreakpoint?: number
}

/** The handle beside the block under the pointer: a plus that inserts below it, and a grip that drags it or opens its menu. */
export function DragContextMenu({ editor: given, withSlashCommandTrigger = true, mobileBreakpoint = 768, ...props }: DragContextMenuProps) {
  const editor = useContextEditor(given)
  const [isOpen, setIsOpen] = useState(false)
  // Position −1 goes with a null node and means that no block is hovered; the grip checks the
  // position before it selects anything.
  const [hovered, setHovered] = useState<{ node: Node | null; pos: number }>({ node: null, pos: -1 })
  const { isDragging } = useUiState(editor)
  const isNarrow = useIsNarrowViewport(mobileBreakpoint)
  // The selector reads the editor from the closure, because there may be none yet.
  const isSelectingText = useEditorState({ editor, selector: () => editor !== null && hasNonEmptyTextSelection(editor) })
  const autoScroll = useDragAutoScroll(editor)

  // An open menu belongs to one block, so the handle must not follow the pointer to another. The
  // cleanup unlocks it when the menu closes, the editor changes or the component unmounts.
  useEffect(() => {
    const lock = (isLocked: boolean) => {
      // The cleanup can run after the editor was destroyed, when no command may be sent to it any
      // more.
      if (editor && !editor.isDestroyed) editor.chain().setLockDragHandle(isLocked).setMeta('lockDragHandle', isLocked).run()
    }
    if (!isOpen) return
    lock(true)
    return () => lock(false)
  }, [editor, isOpen])

  // Scrolling must not hide the handle during a drag, since the auto-scroll itself moves the page,
  // nor under an open menu that is anchored to it.
  const isResting = hovered.node !== null && !isOpen && !isDragging
  useEffect(() => {
    if (!editor || !isResting) return
    // The handle is fixed to the window, and would come to stand beside another block than its own.
    const hideWhenMoved = ({ target }: Event) => !editor.isDestroyed && (target as Element).contains(editor.view.dom) && hideHandle(editor)
    // Scroll events of elements don't bubble, so only the capture phase brings them to the
    // document. Those from a scroller that doesn't contain the editor are ignored.
    document.addEventListener('scroll', hideWhenMoved, true)
    return () => document.removeEventListener('scroll', hideWhenMoved, true)
  }, [editor, isResting])

  // This return has to stay below the hooks, which must run in the same order on every render.
  if (!editor) return null
  const clickHint = translate('pkg-editor:dragContextMenu.clickForOptions', 'Click for options')

  return (
    <DragHandle
      editor={editor}
      computePositionConfig={POSITION}
      onNodeChange={({ node, pos }) => setHovered({ node, pos })}
      onElementDragStart={() => {
        editor.commands.setIsDragging(true)
        autoScroll.start()
      }}
      onElementDragEnd={() => {
        editor.commands.setIsDragging(false)
        autoScroll.stop()
      }}
      {...props}
    >
      <ButtonGroup orientation="horizontal" className="editor-drag-handle" data-hidden={isNarrow || isSelectingText || isDragging}>
        {withSlashCommandTrigger && (
          <SlashCommandTriggerButton editor={editor} node={hovered.node} nodePos={hovered.pos} data-size="small" />
        )}
        <EditorMenu
          open={isOpen}
          onOpenChange={(open) => {
            setIsOpen(open)
            if (open) return
            // The handle goes first, then the focus returns to the editor with its selection
            // unchanged. The menu's own focus handling on hide is switched off, so this call is
            // what brings the keyboard back.
            hideHandle(editor)
            editor.commands.focus(null, { scrollIntoView: false })
          }}
          placement="left"
          trigger={
            <EditorMenuButton
              aria-label={clickHint}
              tabIndex={-1}
              onMouseDown={() => isValidPosition(hovered.pos) && selectNodeAndHideToolbar(editor, hovered.pos)}
              render={
                <Button
                  data-style="ghost"
                  data-size="small"
                  tooltip={
                    <>
                      <div>{clickHint}</div>
                      <div>{translate('pkg-editor:dragContextMenu.holdForDrag', 'Hold for drag')}</div>
                    </>
                  }
                />
              }
            >
              <GripVerticalIcon className="editor-button-icon" />
            </EditorMenuButton>
          }
        >
          <EditorMenuContent portal preventBodyScroll autoFocusOnShow autoFocusOnHide={false}>
            <EditorCombobox style={VISUALLY_HIDDEN_STYLE} aria-label={clickHint} />
            <EditorComboboxList style={{ minWidth: '15rem' }}>
              <DragMenuEntries editor={editor} />
            </EditorComboboxList>
          </EditorMenuContent>
        </EditorMenu>
      </ButtonGroup>
    </DragHandle>
  )
}
