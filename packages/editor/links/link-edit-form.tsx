/*
 * Shows the form for a link's address and title, with buttons to save and to delete. It keeps no
 * state of its own: the caller passes in both texts and any error, and gets each keystroke and
 * decision back through the callbacks. So a text changes on the screen only once the caller hands
 * down the new value.
 */
import type { KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Trash2Icon } from '../ui/icons.ts'
import { Button, ButtonGroup } from '../ui/primitives/button.tsx'
import { EditorInput, EditorInputGroup } from '../ui/primitives/input.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../ui/primitives/tooltip.tsx'

export const LINK_POPOVER_WIDTH = 320
/** About what the form needs, for deciding whether it fits below a link. */
export const LINK_POPOVER_HEIGHT = 250

interface LinkEditFormProps {
  url: string
  text: string
  /**
   * Shown below the fields as an alert, which screen readers announce when it appears. Empty or
   * absent, it renders nothing.
   */
  error?: string
  onUrlChange: (url: string) => void
  onTextChange: (text: string) => void
  onSave: () => void
  onDelete: () => void
}

export function LinkEditForm({ url, text, error, onUrlChange, onTextChange, onSave, onDelete }: LinkEditFormProps) {
  // Spaces alone count as blank too. That disables the save button and adds the tooltip that says
  // why.
  const isBlank = url.trim() === ''
  // The button shows only an icon, so this text serves both as its accessible name and as its
  // tooltip.
  const deleteLabel = translate('pkg-editor:linkEditForm.deleteLink', 'Delete link')

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter confirms the characters being put together and
    // must not save a half-typed word.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    onSave()
  }
  // Spread into both inputs, so Enter works the same in either, and the browser neither suggests
  // nor corrects what is typed.
  const fieldProps = { onKeyDown, autoComplete: 'off', autoCorrect: 'off', autoCapitalize: 'off' }

  return (
    <div className="editor-link-form">
      <EditorInputGroup>
        <label htmlFor="link-edit-url">{translate('pkg-editor:linkEditForm.urlLabel', 'URL')}</label>
        <EditorInput
          id="link-edit-url"
          type="url"
          placeholder="https://example.com"
          autoFocus
          value={url}
          onChange={({ target }) => onUrlChange(target.value)}
          {...fieldProps}
        />
      </EditorInputGroup>
      <EditorInputGroup>
        <label htmlFor="link-edit-text">{translate('pkg-editor:linkEditForm.linkTitleLabel', 'Link title')}</label>
        <EditorInput
          id="link-edit-text"
          type="text"
          placeholder={translate('pkg-editor:linkEditForm.linkTitlePlaceholder', 'Schedule a meeting')}
          value={text}
          onChange={({ target }) => onTextChange(target.value)}
          {...fieldProps}
        />
      </EditorInputGroup>
      {error && (
        <div role="alert" className="editor-error">
          {error}
        </div>
      )}
      <ButtonGroup orientation="horizontal">
        <Tooltip delay={200}>
          <TooltipTrigger asChild>
            <span>
              <Button data-style="primary" data-size="medium" disabled={isBlank} onClick={onSave}>
                {translate('shared:actions.save', 'Save')}
              </Button>
            </span>
          </TooltipTrigger>
          {isBlank && <TooltipContent>{translate('pkg-editor:linkEditForm.urlRequired', 'URL is required')}</TooltipContent>}
        </Tooltip>
        <Button data-style="ghost" aria-label={deleteLabel} tooltip={deleteLabel} onClick={onDelete}>
          <Trash2Icon className="editor-button-icon" />
        </Button>
      </ButtonGroup>
    </div>
  )
}
