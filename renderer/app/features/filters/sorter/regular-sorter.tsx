/*
 * Puts the rows of `SorterContent` into a popover behind a button that shows how many sort entries
 * are set. The popover keeps its own open state, and the sorter props go on to the content
 * unchanged.
 */
import { ArrowUpDown } from 'lucide-react'
import type { ReactElement, ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Badge, Button, ConditionalTooltip, Popover, PopoverContent, PopoverTrigger, Skeleton } from '#packages/ui/index.ts'
import { SorterContent, type SorterProps } from './sorter-content.tsx'

interface RegularSorterProps extends SorterProps {
  /**
   * Replaces the whole default button, including its count and its disabled state. It must accept
   * a ref and props, since the popover trigger merges its own into it.
   */
  customTrigger?: ReactElement
  /**
   * Without it the tooltip is switched off.
   */
  customTriggerTooltip?: ReactNode
  /** Stand under the rows. */
  additionalActions?: ReactNode
}

/** A button that opens the sort order of a list. */
export function RegularSorter({ customTrigger, customTriggerTooltip, additionalActions, ...sorter }: RegularSorterProps) {
  // Stands in for a custom trigger too.
  if (sorter.isLoading) return <Skeleton data-testid="sorter-button-skeleton" className="h-8 w-20" />
  const name = translate('pkg-ui:regularSorter.sort', 'Sort')
  // A missing value counts as 0, and then no number is shown.
  const count = sorter.value?.length ?? 0
  return (
    <Popover>
      <ConditionalTooltip show={Boolean(customTriggerTooltip)} message={customTriggerTooltip}>
        <PopoverTrigger asChild>
          {customTrigger ?? (
            <Button variant="outline" size="sm" data-testid="sort-trigger-button" disabled={sorter.disabled} className="h-8">
              <ArrowUpDown aria-hidden />
              {name}
              {count > 0 && (
                <Badge variant="secondary" className="min-w-5 justify-center">
                  {count}
                </Badge>
              )}
            </Button>
          )}
        </PopoverTrigger>
      </ConditionalTooltip>
      <PopoverContent
        data-testid="sort-popover"
        aria-label={name}
        align="start"
        className="flex w-[calc(100vw-32px)] max-w-120 flex-col gap-2 p-3"
      >
        <h3 className="text-table-cell font-medium">{name}</h3>
        <SorterContent {...sorter} />
        {additionalActions}
      </PopoverContent>
    </Popover>
  )
}
