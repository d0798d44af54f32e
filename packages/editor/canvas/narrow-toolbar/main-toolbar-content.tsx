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
import { ToolbarViewButtons } from './toolbar-views.tsx'
import type { ToolbarViewId } from './use-toolbar-view.ts'

const BASIC_MARKS = ['bold', 'italic', 'strike', 'code'] as const
const SCRIPT_MARKS = ['superscript', 'subscript'] as const
const ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const

const hasSomethingToFormat = ({ state }: Editor) => !state.selection.empty || state.doc.children.some(({ textContent }) => textContent)

export function MainToolbarContent({ editor, onViewChange }: { editor: Editor; onViewChange: (id: ToolbarViewId) => void }) {
  const showsFormatting = useEditorState({ editor, selector: () => hasSomethingToFormat(editor) })

  return (
    <>
      <SeparatedGroup>
        <SlashCommandTriggerButton />
        <BlockOptionsMenu editor={editor} />
      </SeparatedGroup>
      {showsFormatting && (
        <>
          <SeparatedGroup>
            {BASIC_MARKS.map((type) => (
              <MarkButton key={type} type={type} hideWhenUnavailable />
            ))}
          </SeparatedGroup>
          <ToolbarViewButtons editor={editor} onViewChange={onViewChange} />
          <SeparatedGroup>
            <ImageNodeToolbarGroup />
          </SeparatedGroup>
          <SeparatedGroup>
            {SCRIPT_MARKS.map((type) => (
              <MarkButton key={type} type={type} hideWhenUnavailable />
            ))}
          </SeparatedGroup>
          <SeparatedGroup>
            {ALIGNMENTS.map((align) => (
              <TextAlignButton key={align} align={align} hideWhenUnavailable />
            ))}
          </SeparatedGroup>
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

function SeparatedGroup({ children }: { children: ReactNode }) {
  return (
    <>
      <ToolbarGroup>{children}</ToolbarGroup>
      <ToolbarSeparator />
    </>
  )
}
