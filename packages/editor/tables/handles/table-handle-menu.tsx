/*
 * Renders the handle button of one row or column together with the menu it opens. The button keeps
 * no state of its own: opening, closing and dragging are reported to the active
 * `TableHandlesView`, and the result comes back through `isOpen` and `isDragging`. The menu's
 * entries come from the table action hooks, which are grouped, stripped of what is not visible and
 * drawn with separators between them.
 */
import type { Editor } from '@tiptap/core'
import { Fragment, useEffect, type CSSProperties, type DragEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { hasFocusWithin } from '../../ui/floating/editor-focus.ts'
import { MoreVerticalIcon } from '../../ui/icons.ts'
import { joinClassNames } from '../../ui/join-class-names.ts'
import {
  EditorCombobox,
  EditorComboboxList,
  EditorMenu,
  EditorMenuButton,
  EditorMenuContent,
  EditorMenuGroup,
  MenuActionItem
} from '../../ui/primitives/menu.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import { VISUALLY_HIDDEN_STYLE } from '../../ui/primitives/visually-hidden.ts'
import { leaveSelectedCells } from '../grid/change-table.ts'
import type { TableLine } from '../grid/table-grid.ts'
import { useTableAddRowColumn, useTableDeleteRowColumn, useTableHeaderRowColumn, useTableMoveRowColumn } from '../table-actions.ts'
import { activeTableHandlesView } from './table-handle-extension.ts'

/**
 * The line that the menu acts on, and the table it belongs to.
 */
interface LineProps extends TableLine {
  editor: Editor
  tablePos: number
}

const LABELS = {
  row: translate('pkg-editor:tableHandleMenu.rowActions', 'Row actions'),
  column: translate('pkg-editor:tableHandleMenu.columnActions', 'Column actions')
}

/** The handle of a row or column: dragged it moves the line, clicked it opens the line's menu. */
export function TableHandleMenu({
  isOpen,
  isDragging,
  style,
  ...target
}: LineProps & { isOpen: boolean; isDragging: boolean; style: CSSProperties }) {
  const { editor, orientation, index } = target

  // Opening also selects the cells of the line, which the effect below undoes on closing.
  function handleMenuToggle(open: boolean) {
    if (open) activeTableHandlesView(editor)?.openMenu({ orientation, index })
    else activeTableHandlesView(editor)?.closeMenu()
  }

  // The cleanup does the closing work, so it runs both when `isOpen` turns false and when the
  // handle is unmounted with its menu open. Focus falls to the body when the focused element is
  // removed, so that case counts as still being in the editor. A focus position of null keeps the
  // selection as it is.
  useEffect(() => {
    if (!isOpen) return
    // The menu is also gone when a colleague has changed the line's place.
    return () => {
      // Unmounting can follow the end of the editor, whose commands must not be called then.
      if (editor.isDestroyed) return
      leaveSelectedCells(editor)
      // A click into another field closes the menu too, and what is typed next is meant for there.
      if (hasFocusWithin(editor) || document.activeElement === document.body) editor.commands.focus(null, { scrollIntoView: false })
    }
  }, [editor, isOpen])

  // The drag needs the native event, for its `dataTransfer` and coordinates. The browser sends
  // `dragend` after a drop as well as after a cancelled drag. After a drop the view has already
  // finished, and the second call does nothing.
  return (
    <EditorMenu
      open={isOpen}
      onOpenChange={handleMenuToggle}
      placement={orientation === 'row' ? 'top-start' : 'bottom-start'}
      trigger={
        <EditorMenuButton
          className={joinClassNames('editor-table-handle-menu', orientation, isOpen && 'menu-opened', isDragging && 'is-dragging')}
          style={style}
          aria-label={LABELS[orientation]}
          aria-haspopup="menu"
          draggable
          onDragStart={({ nativeEvent }: DragEvent) =>
            activeTableHandlesView(editor)?.beginTableHandleDrag({ orientation, index }, nativeEvent)
          }
          onDragEnd={() => activeTableHandlesView(editor)?.endTableHandleDrag()}
        >
          <MoreVerticalIcon className="editor-button-icon" />
        </EditorMenuButton>
      }
    >
      <EditorMenuContent portal autoFocusOnShow autoFocusOnHide={false}>
        <EditorCombobox style={VISUALLY_HIDDEN_STYLE} aria-label={LABELS[orientation]} />
        <EditorComboboxList style={{ minWidth: '15rem' }}>
          <TableHandleMenuItems {...target} />
        </EditorComboboxList>
      </EditorMenuContent>
    </EditorMenu>
  )
}

/** What can be done with a row or column, in the groups of its menu. */
function useTableHandleMenuActions(target: LineProps) {
  const isRow = target.orientation === 'row'
  const options = { ...target, hideWhenUnavailable: true }
  // Hooks have to run in the same order on each render, so every action is created here and
  // filtered afterwards. The delete action is created without `hideWhenUnavailable`. An entry that
  // is visible but not available is shown disabled.
  const groups = [
    [useTableHeaderRowColumn(options)],
    [
      useTableMoveRowColumn({ ...options, direction: isRow ? 'up' : 'left' }),
      useTableMoveRowColumn({ ...options, direction: isRow ? 'down' : 'right' })
    ],
    [
      useTableAddRowColumn({ ...options, side: isRow ? 'above' : 'left' }),
      useTableAddRowColumn({ ...options, side: isRow ? 'below' : 'right' })
    ],
    [useTableDeleteRowColumn(target)]
  ]

  // Groups left empty are dropped too, or their separators would stand side by side. Sizes of 1,
  // 0, 2 and 1 leave three groups with two separators.
  return groups.map((units) => units.filter(({ isVisible }) => isVisible)).filter((units) => units.length > 0)
}

/**
 * The separator goes before each group but the first, so none stands at either end of the menu.
 */
function TableHandleMenuItems(target: LineProps) {
  return useTableHandleMenuActions(target).map((units, index) => (
    <Fragment key={index}>
      {index > 0 && <Separator orientation="horizontal" />}
      <EditorMenuGroup>
        {units.map(({ label, Icon, isAvailable, isActive, handleAction }) => (
          <MenuActionItem key={label} icon={Icon} label={label} disabled={!isAvailable} isActive={isActive} onClick={handleAction} />
        ))}
      </EditorMenuGroup>
    </Fragment>
  ))
}
