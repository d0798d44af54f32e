/*
 * Places a separator and a small advanced filter button next to the regular filter, and draws
 * nothing while there is nothing to accompany. It reads the regular filter's selected fields from
 * its provider and leaves the rest to AdvancedFilterPopover.
 */
import { translate } from '#packages/i18n/index.ts'
import { Separator } from '#packages/ui/index.ts'
import { useRegularFilter } from '../regular/regular-filter-provider.tsx'
import { AdvancedFilterPopover, type AdvancedFilterPopoverProps } from './advanced-filter-popover.tsx'

const NAME = translate('pkg-ui:regularFilterAdvancedButton.advancedFilter', 'Advanced filter')

/** The advanced filter beside the badges of the regular one, once either has something. */
export function RegularFilterAdvancedButton({ buttonLabel = NAME, title = NAME, ...props }: AdvancedFilterPopoverProps) {
  const { selectedFieldIds } = useRegularFilter('RegularFilterAdvancedButton')
  // An open passed as true keeps the button mounted, so a controlled popover does not vanish while
  // its filter is still empty. The hook stands above this return because hooks must run on every
  // render.
  if (selectedFieldIds.length === 0 && !props.value?.elements.length && !props.open) return null
  return (
    <>
      <Separator orientation="vertical" className="h-4" />
      <AdvancedFilterPopover buttonClassName="h-6 px-2 text-chip" {...props} buttonLabel={buttonLabel} title={title} />
    </>
  )
}
