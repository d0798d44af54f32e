/*
 * Draws the bar of a nested level, with a back button and the way that leads to the open list. The
 * labels of combobox.parents run from the outside in, breadcrumbSegments cuts them down, and each
 * resulting segment is drawn with a chevron before all but the first. Nothing is stored here, so
 * the bar follows whenever the parents change.
 */
import { translate } from '#packages/i18n/index.ts'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from '../cn.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip/tooltip.tsx'
import { DELAY_DURATION } from './combobox-looks.ts'
import { breadcrumbSegments, type BreadcrumbSegmentText } from './navigation.ts'
import type { ComboboxState } from './use-combobox.ts'

/** Says which nested option is open, and leads back. */
export function LevelHeader({ combobox }: { combobox: ComboboxState }) {
  // Three labels such as Account, Owner and Team come back as "...", Owner and Team, so a
  // segment's index is not an index into the parents.
  const segments = breadcrumbSegments(combobox.parents.map(({ label }) => label))
  return (
    <div className="flex h-10 shrink-0 items-center gap-2 border-b px-2 text-x-small">
      <button
        type="button"
        onClick={combobox.goBack}
        className="flex items-center gap-0.5 rounded-sm text-secondary outline-none transition-colors hover:text-primary focus-visible:ring-2 focus-visible:ring-(--border-focus)"
      >
        <ChevronLeft aria-hidden className="size-3" />
        {translate('shared:actions.back', 'Back')}
      </button>
      <div className="flex min-w-0 items-center gap-1">
        {segments.map((segment, index) => (
          <Fragment key={index}>
            {index > 0 && <ChevronRight aria-hidden className="size-3 shrink-0 text-secondary" />}
            <BreadcrumbSegment {...segment} isLast={index === segments.length - 1} />
          </Fragment>
        ))}
      </div>
    </div>
  )
}

/**
 * The text may already be shortened, and the style can cut it further by width. The tooltip then
 * carries the whole label, and without one the bare text is enough.
 */
function BreadcrumbSegment({ text, tooltip, isLast }: BreadcrumbSegmentText & { isLast: boolean }) {
  const segment = <span className={cn('max-w-50 truncate', isLast ? 'text-primary' : 'text-secondary')}>{text}</span>
  if (!tooltip) return segment
  return (
    <Tooltip delayDuration={DELAY_DURATION}>
      <TooltipTrigger asChild>{segment}</TooltipTrigger>
      <TooltipContent>{tooltip}</TooltipContent>
    </Tooltip>
  )
}

BreadcrumbSegment.displayName = 'ComboboxBreadcrumbSegment'
