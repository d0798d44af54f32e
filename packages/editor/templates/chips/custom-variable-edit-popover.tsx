/*
 * A small form anchored to an element, holding the typed text in its own state until it is saved
 * or cancelled. It neither closes itself nor changes a document: the owner does both in `onSave`
 * and `onCancel`.
 */
import { useCallback, useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, ButtonGroup } from '../../ui/primitives/button.tsx'
import { Card } from '../../ui/primitives/card.tsx'
import { useOnClickOutside } from '../../ui/use-on-click-outside.ts'
import { AnchoredPanel } from '../popups/anchored-panel.tsx'

interface EditPopoverProps {
  targetElement: HTMLElement
  initialContent: string
  onSave: (typed: string) => void
  onCancel: () => void
}

export function CustomVariableEditPopover({ targetElement, initialContent, onSave, onCancel }: EditPopoverProps) {
  const [typed, setTyped] = useState(initialContent)
  const panel = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  // Keeps the same identity while the target stays the same, so a keystroke doesn't hand the panel
  // a new function.
  const getReferenceRect = useCallback(() => targetElement.getBoundingClientRect(), [targetElement])
  // A click on the target isn't treated as outside, which leaves the target's own click handler to
  // decide what happens.
  useOnClickOutside(panel, ({ target }) => targetElement.contains(target as Node) || onCancel())

  useEffect(() => {
    // Focus alone could make the browser scroll the page to the field.
    field.current?.focus({ preventScroll: true })
    field.current?.select()
  }, [])

  function handleKey(event: KeyboardEvent) {
    event.stopPropagation()
    // Enter without Ctrl or Shift keeps its usual effect and starts a new line.
    const saves = event.key === 'Tab' || (event.key === 'Enter' && (event.ctrlKey || event.shiftKey))
    // While an input method is composing, these keys belong to it: Enter may just confirm a word.
    if (event.nativeEvent.isComposing || (!saves && event.key !== 'Escape')) return
    event.preventDefault()
    if (saves) onSave(typed)
    else onCancel()
  }

  return (
    <AnchoredPanel getReferenceRect={getReferenceRect}>
      <Card ref={panel} className="editor-chip-form">
        <textarea
          ref={field}
          className="editor-input"
          rows={4}
          spellCheck={false}
          placeholder={translate('pkg-editor:customVariableEditPopover.placeholder', 'Enter custom content...')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={handleKey}
        />
        <ButtonGroup orientation="horizontal">
          <Button data-style="ghost" data-size="medium" onClick={onCancel}>
            {translate('shared:actions.cancel', 'Cancel')}
          </Button>
          <Button
            data-style="primary"
            data-size="medium"
            title={translate('pkg-editor:customVariableEditPopover.saveTitle', 'Save (Ctrl+Enter or Shift+Enter)')}
            onClick={() => onSave(typed)}
          >
            {translate('shared:actions.save', 'Save')}
          </Button>
        </ButtonGroup>
      </Card>
    </AnchoredPanel>
  )
}
