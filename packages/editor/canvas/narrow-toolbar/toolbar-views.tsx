/*
 * Holds the table of tools that need more room than a button, and the components that open and
 * frame them. In a wide window a tool is drawn as its own popover. In a narrow one its button
 * reports the id through onViewChange, and the owner of the toolbar then draws the panel with the
 * tool's content and a way back. A new tool needs an entry in the table and an id in
 * ToolbarViewId.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ComponentType } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ColorHighlightPopover, ColorHighlightPopoverButton, HighlightColorPanel } from '../../actions/colors/color-highlight-popover.tsx'
import { canApplyHighlight } from '../../actions/colors/color-highlight.tsx'
import { LinkButton, LinkEditorContent, LinkPopover } from '../../actions/link-popover.tsx'
import { canSetLink } from '../../links/link-commands.ts'
import { ArrowLeftIcon, HighlighterIcon, LinkIcon } from '../../ui/icons.ts'
import { Button, type ButtonProps } from '../../ui/primitives/button.tsx'
import { ToolbarGroup, ToolbarSeparator } from '../../ui/primitives/toolbar.tsx'
import type { ToolbarViewId } from './use-toolbar-view.ts'

/** What is a popover in a wide window, and takes the whole toolbar in a narrow one. */
interface ToolbarView {
  id: ToolbarViewId
  Icon: ComponentType<{ className?: string }>
  /**
   * Without one, a narrow window shows a plain button with the icon.
   */
  OpenButton?: ComponentType<ButtonProps>
  /**
   * Without one, the tool does not appear in a wide window.
   */
  Popover?: ComponentType
  /**
   * Calling onDone closes the panel, just as the back button does.
   */
  Content: ComponentType<{ onDone: () => void }>
  isOffered: (editor: Editor) => boolean
}

export const mobileToolbarViews: ToolbarView[] = [
  {
    id: 'highlighter',
    Icon: HighlighterIcon,
    OpenButton: ColorHighlightPopoverButton,
    Popover: ColorHighlightPopover,
    // The wrapper leaves out onDone, so the palette is left by the back button or Escape.
    Content: () => <HighlightColorPanel />,
    isOffered: canApplyHighlight
  },
  { id: 'link', Icon: LinkIcon, OpenButton: LinkButton, Popover: LinkPopover, Content: LinkEditorContent, isOffered: canSetLink }
]

export interface ToolbarViewButtonsProps {
  editor: Editor
  toolbarViews: ToolbarView[]
  isMobile: boolean
  onViewChange: (id: ToolbarViewId) => void
}

export function ToolbarViewButtons({ editor, toolbarViews, ...props }: ToolbarViewButtonsProps) {
  // Asked again as the editor changes, so a button comes and goes with what the selection allows.
  const offered = useEditorState({ editor, selector: () => toolbarViews.filter(({ isOffered }) => isOffered(editor)) })

  return (
    <>
      <ToolbarGroup>
        {offered.map((view) => (
          <ToolbarViewButton key={view.id} view={view} {...props} />
        ))}
      </ToolbarGroup>
      <ToolbarSeparator />
    </>
  )
}

function ToolbarViewButton({
  view: { id, Icon, OpenButton, Popover },
  isMobile,
  onViewChange
}: Pick<ToolbarViewButtonsProps, 'isMobile' | 'onViewChange'> & { view: ToolbarView }) {
  // The popover brings its own button, so neither onViewChange nor OpenButton plays a part here.
  if (!isMobile) return Popover && <Popover />
  const open = () => onViewChange(id)
  if (OpenButton) return <OpenButton onClick={open} />

  return (
    <Button data-style="ghost" onClick={open}>
      <Icon className="editor-button-icon" />
    </Button>
  )
}

/**
 * Escape is caught on the wrapper, so it also works from a field inside the content, as long as
 * that field lets the key bubble.
 */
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
