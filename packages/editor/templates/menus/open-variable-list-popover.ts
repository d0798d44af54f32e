/*
 * Shows a list of variables at a chip, without a typed trigger, until a pick, Escape, a press
 * elsewhere or the returned function closes it. All of these end in `close`, whose abort signal
 * both removes the document's listeners and marks the list as closed, so that `onClose` runs at
 * most once.
 */
import type { ReactNode } from 'react'
import { ChoicePopup } from '../popups/choice-popup.tsx'
import type { TemplateVariable } from '../tokens/variable-token.ts'
import { VariableSuggestionList, type KeydownHandlerRef } from './variable-suggestion-list.tsx'

export interface VariableListPopoverOptions {
  items: TemplateVariable[]
  command: (item: TemplateVariable) => void
  targetElement: HTMLElement
  selectedIndex?: number
  onClose?: () => void
  customContent?: ReactNode
  externalKeydownHandler?: KeydownHandlerRef
}

/** Lists the variables at a chip. Answers the function that closes the list. */
export function openVariableListPopover(options: VariableListPopoverOptions): () => void {
  const { items, targetElement, selectedIndex = 0, customContent, externalKeydownHandler } = options
  if (items.length === 0 && !customContent) return () => {}
  const popup = new ChoicePopup(VariableSuggestionList)
  const listening = new AbortController()

  function close() {
    if (listening.signal.aborted) return
    listening.abort()
    popup.close()
    options.onClose?.()
  }

  function command(item: TemplateVariable) {
    // The caller gets the choice before `onClose` runs. If it closes the list itself while
    // handling the choice, the `close` below does nothing.
    options.command(item)
    close()
  }

  function handlePress({ target }: MouseEvent) {
    if (!(target instanceof Element)) return
    if (!popup.contains(target) && target !== targetElement && !target.closest('[data-popover-child]')) close()
  }

  function takeKey(event: KeyboardEvent): boolean {
    // The host's handler comes first and may even take Escape. With custom content, keys it
    // leaves, other than Escape, go on to the page.
    if (externalKeydownHandler?.current?.(event)) return true
    if (event.key !== 'Escape') return !customContent && popup.handleKey(event)
    close()
    return true
  }

  const getReferenceRect = () => targetElement.getBoundingClientRect()
  // An index of -1, as a failed `findIndex` gives, becomes 0.
  popup.show(targetElement, { items, command, getReferenceRect, customContent }, Math.max(selectedIndex, 0))
  // Ahead of the editor, whose Enter would replace the selected chip. The opening press has already passed this point.
  const ahead = { capture: true, signal: listening.signal }
  document.addEventListener('mousedown', handlePress, ahead)
  document.addEventListener('keydown', (event) => takeKey(event) && event.preventDefault(), ahead)
  return close
}
