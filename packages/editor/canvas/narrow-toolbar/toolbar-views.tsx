import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ComponentType } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ColorHighlightPopoverButton, HighlightColorPanel } from '../../actions/colors/color-highlight-popover.tsx'
import { canApplyHighlight } from '../../actions/colors/color-highlight.tsx'
import { LinkButton, LinkEditorContent } from '../../actions/link-popover.tsx'
import { canSetLink } from '../../links/link-commands.ts'
import { ArrowLeftIcon, HighlighterIcon, LinkIcon } from '../../ui/icons.ts'
import { Button, type ButtonProps } from '../../ui/primitives/button.tsx'
import { ToolbarGroup, ToolbarSeparator } from '../../ui/primitives/toolbar.tsx'
import type { ToolbarViewId } from './use-toolbar-view.ts'

/** What would be a popover in a wide window, and takes the whole toolbar in a narrow one. */
interface ToolbarView {
  id: ToolbarViewId
  Icon: ComponentType<{ className?: string }>
  OpenButton: ComponentType<ButtonProps>
  Content: ComponentType<{ onDone: () => void }>
  isOffered: (editor: Editor) => boolean
}

export const mobileToolbarViews: ToolbarView[] = [
  {
    id: 'highlighter',
    Icon: HighlighterIcon,
    OpenButton: ColorHighlightPopoverButton,
    Content: () => <HighlightColorPanel />,
    isOffered: canApplyHighlight
  },
  { id: 'link', Icon: LinkIcon, OpenButton: LinkButton, Content: LinkEditorContent, isOffered: canSetLink }
]

export function ToolbarViewButtons({ editor, onViewChange }: { editor: Editor; onViewChange: (id: ToolbarViewId) => void }) {
  const offered = useEditorState({ editor, selector: () => mobileToolbarViews.filter(({ isOffered }) => isOffered(editor)) })

  return (
    <>
      <ToolbarGroup>
        {offered.map(({ id, OpenButton }) => (
          <OpenButton key={id} onClick={() => onViewChange(id)} />
        ))}
      </ToolbarGroup>
      <ToolbarSeparator />
    </>
  )
}

export function ToolbarViewPanel({ view: { Icon, Content }, onBack }: { view: ToolbarView; onBack: () => void }) {
  return (
    <div className="editor-toolbar-view" onKeyDown={({ key }) => key === 'Escape' && onBack()}>
      <ToolbarGroup>
        <Button data-style="ghost" aria-label={translate('shared:actions.back', 'Back')} onClick={onBack}>
          <ArrowLeftIcon className="editor-button-icon" />
          <Icon className="editor-button-icon" />
        </Button>
      </ToolbarGroup>
      <ToolbarSeparator />
      <Content onDone={onBack} />
    </div>
  )
}
