/*
 * Builds a node view whose text comes from the node's `value`, with an optional tooltip and an
 * edit form that opens on click. Both pop up through roots opened for the chip's element, and
 * `stopEditing` takes both down. Saving or cancelling first ends the editing and then goes through
 * `leaveChip`, which looks up the chip's current place and moves the caret behind it.
 */
import type { NodeViewRenderer } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Tooltip, TooltipAnchor, TooltipContent } from '../../ui/primitives/tooltip.tsx'
import { openPopupRoot, type PopupRoot } from '../popups/popup-root.ts'
import { leaveChip, onChipClick } from './chip-place.ts'
import { CustomVariableEditPopover } from './custom-variable-edit-popover.tsx'

const CHIP_TOOLTIP_DELAY_MS = 300

export interface EditableChipConfig {
  typeName: string
  cssClass: string
  editingClass: string
  /** The browser's own hover text, for a chip without a tooltip. */
  title?: string
  tooltip?: string
  getDisplayText?: (value: string) => string
  getInitialContent: (value: string) => string
  /** What takes the place of the chip's node. */
  buildSaveContent: (typed: string, node: Node) => Node[]
  skipEmptySave?: boolean
}

/** Shows a text above an element that the pointer rests on. Answers the function that hides it. */
function attachTooltip(element: HTMLElement, text: string): () => void {
  let timer: number | undefined
  let popup: PopupRoot | undefined

  // Also cancels a tooltip that is still waiting for its delay. Calling it with nothing shown does
  // no harm.
  function hide() {
    clearTimeout(timer)
    popup?.close()
    popup = undefined
  }

  function show() {
    popup = openPopupRoot(element)
    popup.draw(
      <Tooltip open placement="top">
        <TooltipAnchor element={element} />
        <TooltipContent>{text}</TooltipContent>
      </Tooltip>
    )
  }

  element.addEventListener('mouseenter', () => {
    // Clears an earlier timer or popup before `timer` is overwritten, as it couldn't be reached
    // afterwards.
    hide()
    timer = window.setTimeout(show, CHIP_TOOLTIP_DELAY_MS)
  })
  element.addEventListener('mouseleave', hide)
  return hide
}

/** A chip whose click opens a small text field below it. */
export const EditableChipNodeView =
  (config: EditableChipConfig): NodeViewRenderer =>
  (chip) => {
    const dom = Object.assign(document.createElement('span'), { className: config.cssClass })
    dom.dataset.type = config.typeName
    if (config.title && !config.tooltip) dom.title = config.title
    const hideTooltip = config.tooltip ? attachTooltip(dom, config.tooltip) : undefined
    let popup: PopupRoot | undefined
    let value = ''

    function update(node: Node): boolean {
      // Answering false tells ProseMirror that this view can't show the node and has to be
      // replaced.
      if (node.type !== chip.node.type) return false
      // Kept outside the function so that the form later opens with the latest value, not the one
      // the chip was created with.
      value = node.attrs.value ?? ''
      dom.textContent = config.getDisplayText?.(value) ?? value
      return true
    }

    function stopEditing() {
      hideTooltip?.()
      dom.classList.remove(config.editingClass)
      popup?.close()
      popup = undefined
    }

    function cancel() {
      stopEditing()
      leaveChip(chip)
    }

    function save(typed: string) {
      // With `skipEmptySave`, a text of spaces alone counts as empty and leaves the chip as it
      // was.
      if (config.skipEmptySave && !typed.trim()) return cancel()
      // Must come before the replacement, which can remove the chip's element while the form is
      // still anchored to it.
      stopEditing()
      leaveChip(chip, (node) => config.buildSaveContent(typed, node))
    }

    function startEditing() {
      hideTooltip?.()
      dom.classList.add(config.editingClass)
      popup = openPopupRoot(dom)
      popup.draw(
        <CustomVariableEditPopover targetElement={dom} initialContent={config.getInitialContent(value)} onSave={save} onCancel={cancel} />
      )
    }

    update(chip.node)
    // A second click on the chip cancels. This relies on `stopEditing` resetting `popup`, or the
    // form would not open again.
    onChipClick(chip, dom, () => (popup ? cancel() : startEditing()))
    return { dom, update, destroy: stopEditing }
  }
