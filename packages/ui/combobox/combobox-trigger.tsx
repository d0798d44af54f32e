/*
 * Draws the closed face of the combobox, with the selection on the left and the icons on the
 * right, and turns its keys into changes of the list and the selection. It holds no state: values
 * and openness are read from `combobox` and changed through its methods. Remove and clear controls
 * lie inside the button, so their events bubble through it and have to be told apart from its own.
 * Props that the combobox does not use itself end up on the button.
 */
import { translate } from '#packages/i18n/index.ts'
import { ChevronDown, ChevronUp, CircleX, LoaderCircle } from 'lucide-react'
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'
import { Badge } from '../badge/badge.tsx'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'
import { showsClearFooter } from './combobox-footer.tsx'
import { ComboboxVariants } from './combobox-looks.ts'
import type { ComboboxPartProps } from './combobox-props.ts'
import { InnerButton } from './inner-button.tsx'
import { DeactivatedValue, OptionItemBadge, SelectedOptionDisplay } from './selected-option.tsx'

const COMBOBOX_TRIGGER_CLASSNAMES = 'w-full min-w-0 justify-between gap-0 overflow-hidden text-left text-x-small font-medium'

/** The button that shows the selection and opens the list. */
export function ComboboxTrigger({ labelId, ...props }: ComboboxPartProps & { labelId: string | undefined }) {
  const { combobox, placeholder = translate('pkg-ui:combobox.selectOptions', 'Select options'), disabled, loading, variant } = props
  // These are spread in the middle of the button's props. A caller's `role` or `aria-label`
  // therefore replaces the ones above the spread, while the state, the key handler and the classes
  // below it cannot be overwritten.
  const button = buttonAttributes(props)
  const isMuted = disabled || loading
  const hasSelection = combobox.selectedValues.length > 0

  const pressKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    // `pressKey` takes the place of the caller's handler on the button, so without this call that
    // handler would be lost. It hears each key, also while disabled and from the controls inside.
    props.onKeyDown?.(event)
    // The remove controls in the trigger have keys of their own.
    if (event.target !== event.currentTarget || disabled) return
    if (event.key === 'Enter' || event.key === ' ') {
      // The browser makes a click of Enter on a button. Without this the same key press could act
      // on the list twice.
      event.preventDefault()
      combobox.changeOpen(true)
    } else if (event.key === 'Backspace' && hasSelection) {
      // With nothing selected Backspace keeps its default. In single mode the last value is the
      // only one, so the selection becomes empty.
      event.preventDefault()
      combobox.removeLast()
    }
  }

  return (
    <Button
      role="combobox"
      aria-expanded={combobox.isPopoverOpen}
      aria-labelledby={labelId}
      aria-label={labelId ? undefined : (props.label ?? placeholder)}
      {...button}
      // A disabled combobox still takes the focus and shows its tooltips. While it loads, it is out of reach.
      aria-disabled={disabled || undefined}
      disabled={loading}
      variant={props.triggerButtonVariant ?? 'outline'}
      onKeyDown={pressKey}
      className={cn(
        COMBOBOX_TRIGGER_CLASSNAMES,
        ComboboxVariants({ variant }),
        !hasSelection && 'text-secondary',
        isMuted && 'cursor-not-allowed opacity-50 aria-disabled:pointer-events-auto',
        props.className
      )}
    >
      <span className="flex w-full min-w-0 items-center">
        {props.triggerPrefix && <span className="mr-2 flex shrink-0 items-center">{props.triggerPrefix}</span>}
        <Selection {...props} placeholder={placeholder} />
      </span>
      <TriggerIcons {...props} />
    </Button>
  )
}

function Selection(props: ComboboxPartProps): ReactNode {
  // The order of the checks below matters: a label used as text wins even when nothing is
  // selected, then comes the placeholder, then the single value. Badges are what is left for the
  // other modes.
  const { combobox, label, useLabelAsButtonText, badgeVariant = 'secondary', maxCount = 3 } = props
  const { selectedValues, selectedOptions, mode } = combobox
  if (useLabelAsButtonText && label) {
    return (
      <span className="flex items-center gap-1.5 text-primary">
        {label}
        {selectedValues.length > 0 && (
          <Badge variant={badgeVariant} size="xs" className="rounded-full">
            {selectedValues.length}
          </Badge>
        )}
      </span>
    )
  }
  if (selectedValues.length === 0) return <span className="truncate">{props.placeholder}</span>
  if (mode === 'single') return <SingleSelection {...props} />

  // Counts options, not values, so a value without an entry in `selectedOptions` is neither drawn
  // nor counted. Three options with a `maxCount` of 2 give two badges and "+ 1". With fewer
  // options than `maxCount` the result is negative and no number shows.
  const overflow = selectedOptions.length - maxCount
  return (
    <span className={cn('flex min-w-0 items-center gap-1 overflow-x-auto [scrollbar-width:none]', props.optionsContainerClassName)}>
      {selectedOptions.slice(0, maxCount).map((option) => (
        <OptionItemBadge key={String(option.value)} option={option} {...props} />
      ))}
      {overflow > 0 && (
        <ConditionalTooltip
          show
          message={selectedOptions.map((option) => (
            <p key={String(option.value)}>{option.label}</p>
          ))}
        >
          <Badge variant={badgeVariant} className="shrink-0">
            + {overflow}
          </Badge>
        </ConditionalTooltip>
      )}
    </span>
  )
}

function SingleSelection({ combobox, renderSelectedOption, renderOption }: ComboboxPartProps) {
  const [option] = combobox.selectedOptions
  // `Selection` has already returned for an empty selection, so there is a first value here.
  const value = combobox.selectedValues[0]!
  return (
    <DeactivatedValue isDeactivated={option?.hidden}>
      <span className="w-full truncate">
        {renderSelectedOption ? (
          renderSelectedOption({ ...(option ?? { value, label: String(value) }), isSelected: true })
        ) : (
          <SelectedOptionDisplay combobox={combobox} value={value} renderOption={renderOption} />
        )}
      </span>
    </DeactivatedValue>
  )
}

function TriggerIcons(props: ComboboxPartProps) {
  const { combobox, disabled, loading, allowClear, modalPopover, hideChevron } = props
  // The icon and the footer's button do not show at the same time. They also differ in reach:
  // `handleClear` takes disabled values along, while `handleClearAll` leaves them selected.
  const canClear =
    allowClear &&
    !disabled &&
    !loading &&
    !modalPopover &&
    combobox.selectedValues.length > 0 &&
    // Under the open list there may be a button for it.
    !(combobox.isPopoverOpen && showsClearFooter(props))
  const hasChevron = !hideChevron && !disabled
  // An empty span would still take up room through its padding.
  if (!canClear && !loading && !hasChevron) return null

  const Chevron = combobox.isPopoverOpen ? ChevronUp : ChevronDown
  return (
    <span className="flex shrink-0 items-center gap-1 pl-2">
      {canClear && (
        <InnerButton
          aria-label={translate('pkg-ui:combobox.clearSelection', 'Clear selection')}
          onPress={combobox.handleClear}
          className="opacity-50 hover:opacity-100"
        >
          <CircleX aria-hidden />
        </InnerButton>
      )}
      {loading ? <LoaderCircle aria-hidden className="animate-spin" /> : hasChevron && <Chevron aria-hidden className="opacity-50" />}
    </span>
  )
}

/**
 * `onBlur` is listed because it tells that the list has closed, and must not fire when the button
 * loses the focus. `disabled` is listed because the trigger passes it on as `aria-disabled`. Names
 * such as `className`, `onKeyDown` and those starting with `aria-` or `data-` are left out, so
 * they reach the button.
 */
const OWN_PROPS = `
  combobox labelId options value defaultValue onValueChange mode disabled allowCreate onCreate disableSelectedReorder disableLocalFilter
  searchValue onSearchChange autoCloseOnSelect open onOpenChange onBlur disableAutoScroll renderOption renderDisabledTooltipText
  placeholder maxCount badgeVariant label labelClassName useLabelAsButtonText loading allowClear renderSelectedOption
  renderSelectedItemWrapper hideChevron customTrigger triggerTooltip triggerPrefix triggerButtonVariant variant
  optionsContainerClassName selectedItemWrapperClassName showSearch searchPlaceholder nestedSearchPlaceholder emptyMessage
  onOptionDelete optionDeleteTooltip hideNestedOptionCount modalPopover popoverWidth popoverAlign popoverContentDataAttributes
  maxHeight virtual itemHeight scrollShadow header hideClearAll footer footerClassName hideFooter
`.split(/\s+/)

/** What the trigger's button gets: whatever the combobox has no use for itself. React warns of a name that is missing above. */
function buttonAttributes(props: ComboboxPartProps): ComponentProps<'button'> {
  return Object.fromEntries(Object.entries(props).filter(([name]) => !OWN_PROPS.includes(name)))
}
