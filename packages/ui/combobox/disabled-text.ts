/*
 * Settles the text that explains a disabled option, from a function, a fixed text or a translated
 * default.
 */
import { translate } from '#packages/i18n/index.ts'
import type { RenderedOption } from './combobox-option.ts'
import type { ComboboxOptionLooks } from './combobox-props.ts'

/** Why an option cannot be chosen. */
export function disabledText(option: RenderedOption, text: ComboboxOptionLooks['renderDisabledTooltipText']): string {
  if (typeof text === 'function') return text(option)
  // Only a missing text falls back. An empty one passes through, and OptionItem then draws no
  // tooltip.
  return text ?? translate('pkg-ui:combobox.optionDisabled', 'This option is disabled')
}
