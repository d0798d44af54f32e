/*
 * Draws the row of one plain option for both the full and the virtual list. Choosing a row passes
 * its option to onChoose, while the delete control inside keeps its own events away from the row.
 * How a selection looks depends on the mode, and a disabled row is wrapped in a tooltip that gives
 * the reason. The row holds no state of its own: selection and callbacks come in as props.
 */
import { translate } from '#packages/i18n/index.ts'
import { Check, Trash2 } from 'lucide-react'
import { memo, type ComponentProps, type MouseEvent } from 'react'
import { cn } from '../cn.ts'
import { CommandItem } from '../command/command.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip/tooltip.tsx'
import { TruncateText } from '../truncate-text/truncate-text.tsx'
import { DELAY_DURATION } from './combobox-looks.ts'
import type { ComboboxMode, ComboboxOption } from './combobox-option.ts'
import type { ComboboxListProps } from './combobox-props.ts'
import { disabledText } from './disabled-text.ts'

/**
 * The two aria attributes are for the virtual list, where the number of rows in the document does
 * not tell the length of the list or the place of a row.
 */
export interface OptionItemProps
  extends
    Pick<ComboboxListProps, 'renderOption' | 'renderDisabledTooltipText' | 'onOptionDelete' | 'optionDeleteTooltip'>,
    Pick<ComponentProps<typeof CommandItem>, 'className' | 'aria-posinset' | 'aria-setsize'> {
  option: ComboboxOption
  isSelected: boolean
  mode: ComboboxMode
  /**
   * Has to keep its identity between renders. The memo compares props shallowly, so a new function
   * would redraw each row.
   */
  onChoose: (option: ComboboxOption) => void
}

/** How the command list knows a row. */
export function rowValue(option: ComboboxOption): string {
  // The number 7 and the text "7" both become "7", so values within one list must differ as
  // trimmed text too.
  return String(option.value).trim()
}

/** The row of a plain option. A list may have hundreds, so each redraws only when it changes. */
export const OptionItem = memo(function ComboboxOptionItem({
  option,
  isSelected,
  mode,
  renderOption,
  renderDisabledTooltipText,
  onOptionDelete,
  optionDeleteTooltip,
  onChoose,
  className,
  ...position
}: OptionItemProps) {
  // Custom renderers and the disabled text receive this copy with the selection added. onChoose
  // and onDelete receive the original option.
  const rendered = { ...option, isSelected }
  // Single mode marks the selected row with a background and a check. Other modes use a checkbox,
  // unless the option hides it, and only they offer the delete control.
  const isSingle = mode === 'single'
  const row = (
    <CommandItem
      value={rowValue(option)}
      disabled={option.disabled}
      // To the command list "selected" means highlighted.
      aria-checked={isSelected}
      onSelect={() => onChoose(option)}
      className={cn(
        option.disabled && 'cursor-not-allowed data-[disabled=true]:pointer-events-auto',
        isSingle && isSelected && 'bg-toggle-selected',
        className
      )}
      {...position}
    >
      <span className="min-w-0 flex-1">{renderOption ? renderOption(rendered) : <TruncateText text={option.label} />}</span>
      {/* The highlight has the same colour. */}
      {isSingle && isSelected && <Check aria-hidden />}
      {!isSingle && onOptionDelete && !option.disabled && (
        <DeleteControl option={option} onDelete={onOptionDelete} tooltip={optionDeleteTooltip} />
      )}
      {!isSingle && !option.hideCheckbox && <CheckMark isChecked={isSelected} />}
    </CommandItem>
  )
  // False for an enabled option and possibly an empty text for a disabled one. Either way the row
  // is returned without a tooltip.
  const reason = option.disabled && disabledText(rendered, renderDisabledTooltipText)
  if (!reason) return row
  return (
    <Tooltip delayDuration={DELAY_DURATION}>
      {/* A disabled row hears nothing of the pointer, so something around it has to. */}
      <TooltipTrigger asChild>
        <div>{row}</div>
      </TooltipTrigger>
      <TooltipContent>{reason}</TooltipContent>
    </Tooltip>
  )
})

/**
 * Hidden from assistive technology, since aria-checked on the row already tells the state.
 */
function CheckMark({ isChecked }: { isChecked: boolean }) {
  return (
    <span
      aria-hidden
      className={cn(
        'flex size-4 shrink-0 items-center justify-center rounded-sm border border-button-default-default',
        isChecked ? 'bg-button-default-default' : 'opacity-50 [&_svg]:invisible'
      )}
    >
      <Check className="size-3! text-inverse!" />
    </span>
  )
}

interface DeleteControlProps {
  option: ComboboxOption
  onDelete: (option: ComboboxOption) => void
  tooltip: ComboboxListProps['optionDeleteTooltip']
}

/**
 * Sits inside a row that reacts to presses itself, so pointer, click and key events all stop here.
 * Otherwise deleting could also choose the option, or Enter could reach the key handling of the
 * list. Stopping a key event does not cancel the browser's click, so Enter and Space still press
 * the button.
 */
function DeleteControl({ option, onDelete, tooltip }: DeleteControlProps) {
  // Serves as both the accessible name and the tooltip, because the button shows only an icon.
  const name = (typeof tooltip === 'function' ? tooltip(option) : tooltip) ?? translate('pkg-ui:combobox.deleteOption', 'Delete option')
  const deleteOption = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    // aria-disabled does not block clicks as the disabled attribute would, so the check is made
    // here. The event is stopped before it, so that pressing a disabled control does not choose
    // the row.
    if (!option.deleteButtonDisabled) onDelete(option)
  }
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-label={name}
          aria-disabled={option.deleteButtonDisabled}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={deleteOption}
          onKeyDown={(event) => event.stopPropagation()}
          className={cn(
            'flex size-4 shrink-0 items-center justify-center rounded-sm outline-none focus-visible:ring-2 focus-visible:ring-(--border-focus)',
            option.deleteButtonDisabled ? 'cursor-not-allowed opacity-30' : 'hover:[&_svg]:text-error'
          )}
        >
          <Trash2 aria-hidden className="size-3!" />
        </button>
      </TooltipTrigger>
      <TooltipContent>{name}</TooltipContent>
    </Tooltip>
  )
}
