/*
 * Lays out the toolbar's main view as a row of button groups. Inserting, block options and moving
 * a block are always there, while marks, colours, links, images and alignment appear once there is
 * something to format. The editor goes to the parts that take it as a prop, and the remaining
 * props pass untouched to the view buttons, which choose between a popover and a change of view.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { MoveNodeButton } from '../../actions/blocks/move-node.tsx'
import { SlashCommandTriggerButton } from '../../actions/blocks/slash-command-trigger.tsx'
import { ImageNodeToolbarGroup } from '../../actions/images/image-node-toolbar-group.tsx'
import { ImageUploadButton } from '../../actions/images/image-upload.tsx'
import { MarkButton } from '../../actions/mark.tsx'
import { TextAlignButton } from '../../actions/text-align.tsx'
import { ToolbarGroup, ToolbarSeparator } from '../../ui/primitives/toolbar.tsx'
import { BlockOptionsMenu } from './block-options-menu.tsx'
import { ToolbarViewButtons, type ToolbarViewButtonsProps } from './toolbar-views.tsx'

/**
 * A selected image counts through the selection, as it has no text of its own. A caret in a note
 * of empty paragraphs gives false, and one letter in any block gives true.
 */
const hasSomethingToFormat = ({ state }: Editor) => !state.selection.empty || state.doc.children.some(({ textContent }) => textContent)

export function MainToolbarContent({ editor, ...views }: ToolbarViewButtonsProps) {
  // The selector yields a plain boolean, so typing further letters does not by itself draw the
  // toolbar again.
  const showsFormatting = useEditorState({ editor, selector: () => hasSomethingToFormat(editor) })

  return (
    <>
      <SeparatedGroup>
        <SlashCommandTriggerButton />
        <BlockOptionsMenu editor={editor} />
      </SeparatedGroup>
      {showsFormatting && (
        <>
          <BasicMarkGroup />
          <ToolbarViewButtons editor={editor} {...views} />
          <SeparatedGroup>
            <ImageNodeToolbarGroup />
          </SeparatedGroup>
          <ScriptMarkGroup />
          <TextAlignGroup />
          <SeparatedGroup>
            <ImageUploadButton text={translate('shared:actions.add', 'Add')} />
          </SeparatedGroup>
        </>
      )}
      <ToolbarGroup>
        <MoveNodeButton direction="down" />
        <MoveNodeButton direction="up" />
      </ToolbarGroup>
    </>
  )
}

/**
 * The order of the array is the order of the buttons, and "as const" keeps the names as literal
 * types.
 */
function BasicMarkGroup() {
  return (
    <SeparatedGroup>
      {(['bold', 'italic', 'strike', 'code'] as const).map((type) => (
        <MarkButton key={type} type={type} hideWhenUnavailable />
      ))}
    </SeparatedGroup>
  )
}

function ScriptMarkGroup() {
  return (
    <SeparatedGroup>
      <MarkButton type="superscript" hideWhenUnavailable />
      <MarkButton type="subscript" hideWhenUnavailable />
    </SeparatedGroup>
  )
}

function TextAlignGroup() {
  return (
    <SeparatedGroup>
      {(['left', 'center', 'right', 'justify'] as const).map((align) => (
        <TextAlignButton key={align} align={align} hideWhenUnavailable />
      ))}
    </SeparatedGroup>
  )
}

/**
 * The separator comes after the group. A group at the end of the toolbar uses ToolbarGroup
 * directly, as the move buttons do, or a line would trail behind it.
 */
function SeparatedGroup({ children }: { children: ReactNode }) {
  return (
    <>
      <ToolbarGroup>{children}</ToolbarGroup>
      <ToolbarSeparator />
    </>
  )
}
