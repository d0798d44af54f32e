/*
 * Builds the grip's menu from what useBlockOptions reports about the current block. Colour,
 * turn-into, reset and image entries appear only where their flag is set, while duplicate and
 * delete are in the menu for every block. Most entries wrap an action definition, whose hook
 * supplies the label, the state and the handler. The editor is put into the context around them,
 * so the entries need no editor prop.
 */
import type { Editor } from '@tiptap/core'
import { EditorContext } from '@tiptap/react'
import { useMemo, type ReactElement, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { useActionUnit, type ActionDefinition } from '../../actions/action-unit.ts'
import { useBlockOptions } from '../../actions/blocks/block-options.ts'
import { deleteNodeAction } from '../../actions/blocks/delete-node.tsx'
import { duplicateAction } from '../../actions/blocks/duplicate.tsx'
import { PRESERVED_MARKS, resetFormattingAction } from '../../actions/blocks/reset-formatting.tsx'
import { ColorMenuEntries } from '../../actions/colors/color-menu-entries.tsx'
import { useImageDownload } from '../../actions/images/image-download.tsx'
import { turnIntoOptionTable } from '../../actions/turn-into/turn-into-options.ts'
import { PaintBucketIcon, Repeat2Icon } from '../../ui/icons.ts'
import { Button } from '../../ui/primitives/button.tsx'
import {
  EditorMenu,
  EditorMenuButton,
  EditorMenuContent,
  EditorMenuGroup,
  EditorMenuGroupLabel,
  EditorMenuItem,
  MenuActionItem
} from '../../ui/primitives/menu.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import { SubmenuLabel, type SubmenuLabelProps } from '../../ui/primitives/submenu-label.tsx'

/** What the grip's menu offers for the selected block. */
export function DragMenuEntries({ editor }: { editor: Editor }) {
  // A new object on each render would make every consumer of the context render again, so it
  // changes only with the editor.
  const context = useMemo(() => ({ editor }), [editor])
  const block = useBlockOptions(editor)

  return (
    <EditorContext value={context}>
      <EditorMenuGroup>
        <EditorMenuGroupLabel>{block.label}</EditorMenuGroupLabel>
        {block.hasColorActions && <DragContextColorMenu />}
        {block.hasTransformActions && <DragContextTurnIntoMenu />}
        {block.hasResetFormatting && <ResetFormattingMenuItem />}
        {block.hasImage && <DragContextImageActions />}
      </EditorMenuGroup>
      {(block.hasAnyActionGroups || block.hasImage) && <Separator orientation="horizontal" />}
      <DragContextNodeActions />
    </EditorContext>
  )
}

/**
 * The hook is called inside a component of its own, which lets a list of actions be mapped to
 * entries without breaking the rules of hooks. An unavailable action stays visible but disabled.
 */
function ActionEntry({ action }: { action: ActionDefinition }) {
  const { Icon, label, isAvailable, isActive, handleAction } = useActionUnit(action)
  return <MenuActionItem icon={Icon} label={label} disabled={!isAvailable} isActive={isActive} onClick={handleAction} />
}

/**
 * PRESERVED_MARKS is passed along as the marks that the reset leaves in place.
 */
const ResetFormattingMenuItem = () => <ActionEntry action={resetFormattingAction(PRESERVED_MARKS)} />

function DragContextNodeActions() {
  return (
    <EditorMenuGroup>
      <ActionEntry action={duplicateAction} />
      <ActionEntry action={deleteNodeAction} />
    </EditorMenuGroup>
  )
}

/**
 * Kept apart so that the download hook runs only while the block has an image. The result of the
 * handler is discarded with void, as the click doesn't wait for the download.
 */
function DragContextImageActions() {
  const { Icon, label, canDownload, handleDownload } = useImageDownload()
  return <MenuActionItem icon={Icon} label={label} disabled={!canDownload} onClick={() => void handleDownload()} />
}

/**
 * The nested render props merge menu item, menu button and styled button into one element. It is
 * thus an entry of the outer menu and the trigger of the inner one at the same time. Everything
 * except the children goes to the label.
 */
function EditorSubmenu({ children, ...label }: SubmenuLabelProps & { children: ReactNode }) {
  return (
    <EditorMenu
      placement="right"
      trigger={
        <EditorMenuItem render={<EditorMenuButton render={<Button data-style="ghost" />} />}>
          <SubmenuLabel {...label} />
        </EditorMenuItem>
      }
    >
      <EditorMenuContent portal gutter={8}>
        {children}
      </EditorMenuContent>
    </EditorMenu>
  )
}

/**
 * ColorMenuEntries decides what its buttons are, and this wrapper turns each into a menu item. It
 * takes a single element, because render needs one to merge the item's props into.
 */
const ButtonItem = ({ children }: { children: ReactElement }) => <EditorMenuItem render={children} />

function DragContextColorMenu() {
  return (
    <EditorSubmenu icon={PaintBucketIcon} label={translate('pkg-editor:dragContextMenu.color', 'Color')}>
      <ColorMenuEntries scope="dragContextMenu" Item={ButtonItem} />
    </EditorSubmenu>
  )
}

/**
 * The labels serve as React keys, so two options in the table must not share one.
 */
function DragContextTurnIntoMenu() {
  return (
    <EditorSubmenu icon={Repeat2Icon} label={translate('pkg-editor:dragContextMenu.turnInto', 'Turn Into')}>
      <EditorMenuGroup>
        <EditorMenuGroupLabel>{translate('pkg-editor:dragContextMenu.turnIntoGroup', 'Turn into')}</EditorMenuGroupLabel>
        {turnIntoOptionTable.map(({ label, action }) => (
          <ActionEntry key={label} action={action} />
        ))}
      </EditorMenuGroup>
    </EditorSubmenu>
  )
}
