/*
 * Draws a variable chip as a plain span and lets a click swap its variable through a list.
 * `lookOf` decides text, title and validity once, when the view is built. From then on the only
 * state is `closePopover`: while it is set, the list counts as open, and clicks, the request's
 * callbacks and the view's removal all read or clear it. Changes to the document go through
 * `leaveChip` or an editor chain, not through the span.
 */
import type { NodeViewRenderer } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { joinClassNames } from '../../ui/join-class-names.ts'
import { openVariableListPopover, type VariableListPopoverOptions } from '../menus/open-variable-list-popover.ts'
import { templateTokenInnerText } from '../tokens/template-token.ts'
import { findTemplateVariable, hasVariableKey, variableTokenOf, type TemplateVariable } from '../tokens/variable-token.ts'
import { leaveChip, locateChip, onChipClick } from './chip-place.ts'

export interface VariablePopoverRequest extends VariableListPopoverOptions {
  /** Swaps the chip's variable. Its fallback stays unless another, or null, is given. */
  command: (item: TemplateVariable, fallbackOverride?: string | null) => void
  fallbackValue: string | null
  onFallbackChange: (fallbackValue: string | null) => void
}

export interface VariableOptions {
  getVariables: () => TemplateVariable[]
  disableVariableValidation: boolean
  /** The host's own picker. Answers the function that closes it, or nothing for the plain list. */
  openCustomPopover: ((request: VariablePopoverRequest) => (() => void) | null | undefined) | null
}

/**
 * The order of the cases matters: a known variable shows its current name even with validation
 * off, so a token whose variable is named `city` reads `{{city}}`. Only an unknown one reaches the
 * second case, which shows the stored token as it is.
 */
function lookOf(token: string | null, { getVariables, disableVariableValidation }: VariableOptions) {
  const variable = findTemplateVariable(token, getVariables())
  if (variable) return { isValid: true, text: `{{${variable.name}}}`, title: variable.description ?? '' }
  if (disableVariableValidation) return { isValid: true, text: token, title: '' }
  return {
    isValid: false,
    text: translate('pkg-editor:variableNodeExtension.invalidVariable', 'Invalid variable'),
    title: translate('pkg-editor:variableNodeExtension.invalidVariableTitle', 'Invalid variable: {{value}}', { value: token ?? '' })
  }
}

/** Shows whether the host knows a variable, and swaps it on a click. A changed node gets a new chip. */
export const VariableChipView =
  (options: VariableOptions): NodeViewRenderer =>
  (chip) => {
    const { editor, node } = chip
    const { isValid, text, title } = lookOf(node.attrs.value, options)
    const className = joinClassNames(
      isValid ? 'variable-highlight' : 'variable-highlight-invalid',
      node.attrs.fallbackValue !== null && 'variable-chip--has-fallback',
      editor.options.editable ? 'cursor-pointer' : 'cursor-default'
    )
    const dom = Object.assign(document.createElement('span'), { className, title, textContent: text })
    dom.dataset.type = 'variable'

    let closePopover: (() => void) | undefined
    // Empties the field before calling the closer, so that a closer which itself reports
    // `onClose`, or leads back here, finds nothing left to close.
    function close() {
      const closeOpenOne = closePopover
      closePopover = undefined
      closeOpenOne?.()
    }

    function open() {
      // Read anew at each opening, so the list may differ from the one the chip was drawn with.
      // Where no item matches the token, `selectedIndex` is -1.
      const items = options.getVariables()
      const request: VariablePopoverRequest = {
        items,
        targetElement: dom,
        selectedIndex: items.findIndex((item) => hasVariableKey(item, templateTokenInnerText(node.attrs.value))),
        fallbackValue: node.attrs.fallbackValue,
        onClose: () => (closePopover = undefined),
        // The default steps in for undefined alone, so a null from the caller gets through and
        // clears the fallback.
        command(item, fallbackValue = node.attrs.fallbackValue) {
          leaveChip(chip, ({ type, marks }) => [type.create({ value: variableTokenOf(item), fallbackValue }, null, marks)])
          close()
        },
        onFallbackChange(fallbackValue) {
          // The place is looked up at the moment of the change, since edits may have moved the
          // chip after the list opened. `updateAttributes` works on the selection, hence the node
          // selection first.
          const place = locateChip(chip)
          if (place) editor.chain().setNodeSelection(place.pos).updateAttributes('variable', { fallbackValue }).run()
        }
      }
      // A host picker that answers null or undefined falls through to the plain list.
      closePopover = options.openCustomPopover?.(request) ?? openVariableListPopover(request)
    }

    onChipClick(chip, dom, () => {
      if (!closePopover) return locateChip(chip) && open()
      close()
      leaveChip(chip)
    })
    // Ties the list to the chip's life: it closes when the view goes.
    return { dom, destroy: close }
  }
