/*
 * Lays out the controls above a list and, below them, a row with the filters that are set.
 * `useFilterDetails` works out whether there is anything to show in that row and whether it is
 * visible, and the toolbar hands the result to `FilterControl` and uses it to mount `DetailsRow`.
 * The regular filters come from the provider's context, the advanced one from `filterProps`. While
 * no filter exists the filter button opens the field picker; after that it toggles the row. Search
 * and sort get their own props and report to the caller directly.
 */
import { ArrowUpDown } from 'lucide-react'
import { cloneElement, lazy, Suspense, useEffect, useEffectEvent, useState, type Key, type ReactElement, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, CollapsedLabelTooltip, ResponsiveToolbarButton, useIsControlLabelHidden } from '#packages/ui/index.ts'
import type { AdvancedFilterPopoverProps } from '../advanced/advanced-filter-popover.tsx'
import type { AdvancedFilterNotices } from '../advanced/advanced-filter.tsx'
import { RegularFilterActiveFilters } from '../regular/regular-filter-active-filters.tsx'
import { RegularFilterButton } from '../regular/regular-filter-button.tsx'
import { useRegularFilterContext } from '../regular/regular-filter-provider.tsx'
import type { SorterProps } from '../sorter/sorter-content.tsx'
import { FILTER_TOOLTIP, FiltersButton } from './filters-button.tsx'
import { KeywordSearchInput, type KeywordSearchInputProps } from './keyword-search-input.tsx'
import { QuickFilterSelect, QuickPeriodMenu, type QuickPeriodConfig, type QuickSelectConfig } from './quick-filters.tsx'

// Only a list that has them loads these two.
const RegularSorter = lazy(async () => ({ default: (await import('../sorter/regular-sorter.tsx')).RegularSorter }))
/**
 * `lazy` expects a module with a default export, so the named export is wrapped in one.
 */
const RegularFilterAdvancedButton = lazy(async () => ({
  default: (await import('../advanced/regular-filter-advanced-button.tsx')).RegularFilterAdvancedButton
}))

const TOOLBAR_CONTROL_HEIGHT = 'h-8'

interface TriggerOptions {
  triggerTestId?: string
  showTriggerTooltip?: boolean
}

interface FilterOptions extends TriggerOptions {
  popoverAlign?: 'start' | 'end'
  /** Of the field picker. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  onAddAdvancedFilter?: () => void
  /** Shows in place of the number of fields. */
  activeCountOverride?: number
  /** Where the caller holds whether the row of badges shows. */
  detailsVisibility?: { visible: boolean; onVisibleChange: (visible: boolean) => void }
  /**
   * Makes the details row exist even when neither the regular nor the advanced filter holds
   * anything.
   */
  hasActiveFiltersSlot?: boolean
  /** Takes the place of the badges. */
  activeFiltersSlot?: ReactNode
  /** Takes the place of "Hide". */
  hideFilterDetailsTrigger?: ReactElement<{ onClick?: () => void; disabled?: boolean }>
  /**
   * Besides being passed to the advanced button, its value and `open` count towards whether the
   * details row exists.
   */
  advanced?: AdvancedFilterPopoverProps & { analytics?: AdvancedFilterNotices }
}

/**
 * `disabled` and `isLoading` are left out because the toolbar gives the sorter its own.
 */
interface SortOptions extends Omit<SorterProps, 'disabled' | 'isLoading'>, TriggerOptions {
  /** Another key starts the sorter anew. */
  sortKey?: Key
}

interface ListViewToolbarProps {
  variant?: 'labeled' | 'iconOnly'
  disabled?: boolean
  isLoading?: boolean
  className?: string
  beforeControls?: ReactNode
  searchProps?: KeywordSearchInputProps
  beforeFilterControls?: ReactNode
  /** False for a list without filters, which needs no provider either. */
  filterProps?: FilterOptions | false
  exposedFilters?: { beforeSort?: ReactNode; afterSort?: ReactNode }
  quickFilters?: { datePicker?: QuickPeriodConfig; select?: QuickSelectConfig }
  sortProps?: SortOptions
  fieldProps?: { slot: ReactNode }
  afterControls?: ReactNode
  trailingControls?: ReactNode
}

/** What each control takes from the toolbar. */
interface ControlState {
  iconOnly: boolean
  disabled: boolean
  isLoading: boolean
}

/** The row of controls above a list, and under it the filters that are set. */
export function ListViewToolbar(props: ListViewToolbarProps) {
  // Leaving out `filterProps` gives a toolbar with filters, which needs the provider; only `false`
  // turns them off.
  const { variant = 'labeled', disabled = false, isLoading = false, searchProps, filterProps = {}, quickFilters, sortProps } = props
  // Spread after a control's own props, so the toolbar's state wins where both name the same one.
  const state = { iconOnly: variant === 'iconOnly', disabled, isLoading }
  // Called for a list without filters too, since a hook may not depend on a condition; it takes
  // `false` for that case.
  const details = useFilterDetails(filterProps)
  return (
    <div className={cn('flex flex-col gap-2', props.className)}>
      <div className="flex items-center gap-2">
        {props.beforeControls}
        {searchProps && <KeywordSearchInput {...searchProps} inputClassName={cn(TOOLBAR_CONTROL_HEIGHT, searchProps.inputClassName)} />}
        {props.beforeFilterControls}
        {filterProps && <FilterControl {...filterProps} {...state} details={details} />}
        {props.exposedFilters?.beforeSort}
        {quickFilters?.datePicker && <QuickPeriodMenu {...quickFilters.datePicker} {...state} />}
        {sortProps && <SortControl key={sortProps.sortKey} {...sortProps} {...state} />}
        {props.exposedFilters?.afterSort}
        {quickFilters?.select && <QuickFilterSelect {...quickFilters.select} disabled={disabled} />}
        {props.fieldProps?.slot}
        {props.afterControls}
        {props.trailingControls && <div className="ml-auto flex shrink-0 items-center gap-2">{props.trailingControls}</div>}
      </div>
      {filterProps && details.isShown && <DetailsRow {...filterProps} disabled={disabled} onHide={() => details.setVisible(false)} />}
    </div>
  )
}

/** Whether there is a row of filters, and whether it shows. */
function useFilterDetails(options: FilterOptions | false) {
  const context = useRegularFilterContext()
  if (!context && options) throw new Error('ListViewToolbar must be used within RegularFilterProvider')
  const { open = false, detailsVisibility, hasActiveFiltersSlot, advanced } = options || {}
  const [isOwnVisible, setIsOwnVisible] = useState(false)
  // With `detailsVisibility` the caller holds the state and the local one is ignored; without it
  // the toolbar holds its own.
  const { visible, onVisibleChange: setVisible } = detailsVisibility ?? { visible: isOwnVisible, onVisibleChange: setIsOwnVisible }
  const count = context?.filter.elements.length ?? 0
  // The advanced filter counts even while it is still empty, as long as it is open, so that its
  // button has a row to sit in. `count` covers the regular filters only: one advanced condition
  // alone gives `exists` true and `count` 0.
  const exists = Boolean(options && (count > 0 || hasActiveFiltersSlot || advanced?.value?.elements.length || advanced?.open))

  // What is picked from a picker that is open from the start has to show, like any other.
  const reset = useEffectEvent(() => setVisible(open))
  // Runs at the start and whenever `exists` changes, but resets only when there is nothing to
  // show. A row that the user had open or hidden thus does not carry over to the next first
  // filter. The effect event reads the latest `open` without making it a dependency, so opening or
  // closing the picker does not itself cause a reset.
  useEffect(() => {
    if (!exists) reset()
  }, [exists])
  return { count, exists, isShown: exists && visible, setVisible }
}

/** Picks the first field, and from then on shows and hides the row of filters. */
function FilterControl(props: FilterOptions & ControlState & { details: ReturnType<typeof useFilterDetails> }) {
  const { details, iconOnly, disabled, triggerTestId = 'filter-trigger-button', showTriggerTooltip = true } = props
  const isLabelHidden = useIsControlLabelHidden(iconOnly)
  const count = props.activeCountOverride ?? details.count
  // Both forms of the button share this, so the test id, the count and the disabled state stay the
  // same when the first filter turns the picker into a toggle.
  const face = { iconOnly, disabled, count, 'data-testid': triggerTestId }
  if (!details.exists) {
    return (
      <RegularFilterButton
        isLoading={props.isLoading}
        popoverAlign={props.popoverAlign}
        onAddAdvancedFilter={props.onAddAdvancedFilter}
        customTrigger={<FiltersButton {...face} className="text-secondary" />}
        customTriggerTooltip={showTriggerTooltip && isLabelHidden && FILTER_TOOLTIP}
        open={props.open}
        onOpenChange={(open) => {
          // Nothing exists yet, so the row stays hidden for now; it appears as soon as the first
          // field is picked. Closing the picker leaves the visibility alone, or a pick that closes
          // it would hide its own result.
          if (open) details.setVisible(true)
          props.onOpenChange?.(open)
        }}
      />
    )
  }

  // The tooltip gives the number of regular filters, while the accessible name gives the number on
  // the button. With two filters and an override of 7, they read "Hide filters (2)" and "Hide
  // filters, 7 applied".
  const [tooltip, name] = details.isShown
    ? [
        translate('pkg-ui:listViewToolbar.filterDetailsTooltip.hide', 'Hide filters ({{n}})', { n: details.count }),
        translate('pkg-ui:listViewToolbar.filterAriaLabel.hide', 'Hide filters, {{n}} applied', { n: count })
      ]
    : [
        translate('pkg-ui:listViewToolbar.filterDetailsTooltip.show', 'Show filters ({{n}})', { n: details.count }),
        translate('pkg-ui:listViewToolbar.filterAriaLabel.show', 'Show filters, {{n}} applied', { n: count })
      ]
  return (
    <CollapsedLabelTooltip label={tooltip} isLabelAlwaysHidden={iconOnly} disabled={!showTriggerTooltip}>
      <FiltersButton
        {...face}
        aria-label={name}
        className={details.isShown ? 'bg-toggle-selected font-medium text-primary' : 'text-secondary'}
        onClick={() => details.setVisible(!details.isShown)}
      />
    </CollapsedLabelTooltip>
  )
}

function DetailsRow({
  activeFiltersSlot,
  advanced,
  hideFilterDetailsTrigger,
  disabled,
  onHide
}: FilterOptions & { disabled: boolean; onHide: () => void }) {
  // The default button has no handler here because `cloneElement` adds `onClick` and `disabled`
  // below. For a caller's own element they replace whatever it had under those two names.
  const hide = hideFilterDetailsTrigger ?? (
    <Button variant="link" size="xs" data-testid="hide-filter-bar-button" className="text-chip">
      {translate('pkg-ui:listViewToolbar.hide', 'Hide')}
    </Button>
  )
  // A given `activeFiltersSlot` replaces the advanced button along with the badges. The `Suspense`
  // without a fallback keeps the badges on screen while that button loads.
  return (
    <div className="flex items-start gap-2 rounded-container border border-default bg-tertiary/30 px-2 py-1">
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1.5">
        {activeFiltersSlot ?? (
          <>
            <RegularFilterActiveFilters
              showClearAllSeparator
              hasAdvancedFilter={Boolean(advanced?.value?.elements.length)}
              advancedFilterOpen={advanced?.open}
            />
            {advanced && (
              <Suspense>
                <RegularFilterAdvancedButton
                  {...advanced}
                  {...advanced.analytics}
                  buttonLabel={translate('pkg-ui:listViewToolbar.advancedFilter', 'Advanced filter')}
                  buttonVariant="ghost"
                />
              </Suspense>
            )}
          </>
        )}
      </div>
      {cloneElement(hide, { onClick: onHide, disabled })}
    </div>
  )
}

function SortControl({
  iconOnly,
  triggerTestId = 'sort-trigger-button',
  showTriggerTooltip = true,
  ...sorter
}: SortOptions & ControlState) {
  const isLabelHidden = useIsControlLabelHidden(iconOnly)
  const label = translate('pkg-ui:listViewToolbar.sort', 'Sort')
  // Serves both as the fallback and as the sorter's trigger, so the button is in place before the
  // sorter's code arrives. Its count follows the `value` prop, not the rows inside the sorter, so
  // an empty row does not add to it.
  const trigger = (
    <ResponsiveToolbarButton
      icon={ArrowUpDown}
      {...{ label, iconOnly }}
      count={sorter.value?.length}
      disabled={sorter.disabled}
      data-testid={triggerTestId}
      className="text-secondary"
    />
  )
  return (
    <Suspense fallback={trigger}>
      <RegularSorter {...sorter} customTrigger={trigger} customTriggerTooltip={showTriggerTooltip && isLabelHidden && label} />
    </Suspense>
  )
}
