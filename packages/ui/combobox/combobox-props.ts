import type { ComponentProps, ReactElement, ReactNode } from 'react'
import type { BadgeVariant } from '../badge/badge.tsx'
import type { ButtonProps } from '../button/button.tsx'
import type { ComboboxTriggerVariant } from './combobox-looks.ts'
import type { ComboboxOption, ComboboxValue, RenderedOption } from './combobox-option.ts'
import type { ComboboxChoiceProps, ComboboxState } from './use-combobox.ts'

/** How options look, in the trigger and in the list. */
export interface ComboboxOptionLooks {
  renderOption?: (option: RenderedOption) => ReactNode
  /** Says why an option is disabled. */
  renderDisabledTooltipText?: string | ((option: RenderedOption) => string)
}

export interface ComboboxTriggerProps extends ComboboxOptionLooks {
  placeholder?: string
  /** More selected options than these become a number. */
  maxCount?: number
  badgeVariant?: BadgeVariant
  label?: string
  labelClassName?: string
  /** Shows the label inside the trigger in place of the selection. */
  useLabelAsButtonText?: boolean
  loading?: boolean
  allowClear?: boolean
  renderSelectedOption?: (option: RenderedOption) => ReactNode
  renderSelectedItemWrapper?: (option: ComboboxOption, badge: ReactNode) => ReactNode
  hideChevron?: boolean
  /** Opens the list in place of the built-in trigger. */
  customTrigger?: ReactElement
  triggerTooltip?: ReactNode
  triggerPrefix?: ReactNode
  triggerButtonVariant?: ButtonProps['variant']
  variant?: ComboboxTriggerVariant
  optionsContainerClassName?: string
  selectedItemWrapperClassName?: string
}

export interface ComboboxListProps extends ComboboxOptionLooks {
  loading?: boolean
  showSearch?: boolean
  searchPlaceholder?: string
  nestedSearchPlaceholder?: string
  emptyMessage?: ReactNode
  /** Offers to delete an option for good. */
  onOptionDelete?: (option: ComboboxOption) => void
  optionDeleteTooltip?: string | ((option: ComboboxOption) => string)
  hideNestedOptionCount?: boolean
  /** Keeps the page around the list from being used while it is open. */
  modalPopover?: boolean
  /** A number is in pixels. */
  popoverWidth?: 'matchTrigger' | 'auto' | number | (string & {})
  popoverAlign?: 'start' | 'center' | 'end'
  popoverContentDataAttributes?: Record<`data-${string}`, string>
  /** Pixels. */
  maxHeight?: number | 'auto'
  /** Draws only the rows in view, for a long flat list. */
  virtual?: boolean
  /** Pixels a row of a virtual list. */
  itemHeight?: number
  /** Shades an edge beyond which the list goes on. */
  scrollShadow?: 'none' | 'top' | 'bottom' | 'both'
  header?: ReactNode
  allowClear?: boolean
  /** No "Clear all" under the list. */
  hideClearAll?: boolean
  footer?: ReactNode | ((list: ComboboxFooterTools) => ReactNode)
  footerClassName?: string
  /** Has to be false for `footer` to show. */
  hideFooter?: boolean
}

export interface ComboboxFooterTools {
  selectedValues: ComboboxValue[]
  handleClear: () => void
  handleClose: () => void
}

/** Whatever is not listed here goes to the trigger's button. */
export interface ComboboxProps
  extends
    ComboboxChoiceProps,
    ComboboxTriggerProps,
    ComboboxListProps,
    Omit<ComponentProps<'button'>, keyof ComboboxChoiceProps | keyof ComboboxTriggerProps | keyof ComboboxListProps | 'children'> {}

/** What the parts of a combobox get: all that the caller gave, and the state. */
export type ComboboxPartProps = ComboboxProps & { combobox: ComboboxState }
