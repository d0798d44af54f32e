/*
 * Renders selected values outside the list. A chip combines the strike-through for hidden options,
 * the tooltip for disabled ones and a remove button that calls back into the combobox. Its label
 * comes from the caller's renderer or else from the display component, which looks the value up
 * again in the combobox state.
 */
import { translate } from '#packages/i18n/index.ts'
import { X } from 'lucide-react'
import type { ReactElement } from 'react'
import { Badge } from '../badge/badge.tsx'
import { cn } from '../cn.ts'
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'
import type { ComboboxOption, ComboboxValue } from './combobox-option.ts'
import type { ComboboxPartProps } from './combobox-props.ts'
import { disabledText } from './disabled-text.ts'
import { InnerButton } from './inner-button.tsx'

/**
 * Follows every label of the path, so the path A, B and the option C read "A > B > C".
 */
const PATH_SEPARATOR = ' > '

/** A selected value with the way to it; what has no option shows as it is. */
export function SelectedOptionDisplay({
  combobox,
  value,
  renderOption
}: Pick<ComboboxPartProps, 'combobox' | 'renderOption'> & { value: ComboboxValue }) {
  // The selected options come first because they include nested ones. The second lookup covers the
  // top level only, but also the options from the start, so a value whose option has since been
  // dropped can keep its label.
  const option = combobox.selectedOptions.find((selected) => selected.value === value) ?? combobox.findKnownOption(value)
  if (!option) return String(value)
  return (
    <>
      {option.parentPath?.map((label) => label + PATH_SEPARATOR)}
      {renderOption ? renderOption({ ...option, isSelected: false }) : option.label || String(value)}
    </>
  )
}

/** Strikes out a value that is not offered any more. */
export function DeactivatedValue({ isDeactivated = false, children }: { isDeactivated: boolean | undefined; children: ReactElement }) {
  if (!isDeactivated) return children
  return (
    <ConditionalTooltip show message={translate('pkg-ui:combobox.valueDeactivated', 'This value has been deactivated')}>
      <span className="flex min-w-0 line-through opacity-60">{children}</span>
    </ConditionalTooltip>
  )
}

/** A selected option as a chip with a control that takes it away. */
export function OptionItemBadge({ option, ...props }: ComboboxPartProps & { option: ComboboxOption }) {
  // The wrapper goes by the name wrap here, and is called at the end with the finished badge.
  const { combobox, disabled, badgeVariant = 'secondary', renderSelectedOption, renderSelectedItemWrapper: wrap } = props
  // A copy carries the mark, so the option handed to wrap and to the remove button stays as it
  // came in.
  const rendered = { ...option, isSelected: true }
  // A renderer that returns null or undefined falls back to the default display. The remove button
  // is left out if either the whole combobox or this one option is disabled.
  const badge = (
    <DeactivatedValue isDeactivated={option.hidden}>
      <ConditionalTooltip show={Boolean(option.disabled)} message={disabledText(rendered, props.renderDisabledTooltipText)}>
        <Badge variant={badgeVariant} className={cn('min-w-0 font-normal', option.disabled && 'cursor-not-allowed')}>
          <span className="truncate">
            {renderSelectedOption?.(rendered) ?? (
              <SelectedOptionDisplay combobox={combobox} value={option.value} renderOption={props.renderOption} />
            )}
          </span>
          {!disabled && !option.disabled && (
            <InnerButton
              aria-label={translate('pkg-ui:combobox.removeOption', 'Remove {{label}}', { label: option.label })}
              onPress={() => combobox.removeValue(option.value)}
              className="-mr-0.5 opacity-60 hover:opacity-100 [&_svg]:size-3!"
            >
              <X aria-hidden />
            </InnerButton>
          )}
        </Badge>
      </ConditionalTooltip>
    </DeactivatedValue>
  )
  // The outer span stays even around a custom wrapper. Its min-w-0 lets the chip shrink below its
  // text width inside a flex row, which the truncation needs.
  return <span className={cn('flex min-w-0', props.selectedItemWrapperClassName)}>{wrap ? wrap(option, badge) : badge}</span>
}
