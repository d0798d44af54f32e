import { lazy, startTransition, Suspense, useState, type ReactNode } from 'react'
import { ConditionalTooltip } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { RegularFilterValue } from '../../filters/model/regular-filter.ts'
import { FILTER_TOOLTIP, FiltersButton } from '../../filters/toolbar/filters-button.tsx'
import { SectionTitle } from '../lists/section-heading.tsx'

const loadToolbar = () => import('./past-meetings-toolbar.tsx')
const PastMeetingsToolbar = lazy(async () => ({ default: (await loadToolbar()).PastMeetingsToolbar }))
const prepare = () => detach(loadToolbar(), 'load the filters')

interface PastMeetingsHeadingProps {
  title: string
  scopeControl: ReactNode
  filter: RegularFilterValue
  onFilterChange(filter: RegularFilterValue): void
}

/** The line above the past meetings. Without a filter, and until somebody presses its button, that button is all there is of the filters. */
export function PastMeetingsHeading({ title, scopeControl, filter, onFilterChange }: PastMeetingsHeadingProps) {
  const [isWanted, setIsWanted] = useState(filter.elements.length > 0)
  const heading = <SectionTitle id="past-meetings-title" title={title} />
  return (
    <Suspense>
      {isWanted ? (
        <PastMeetingsToolbar {...{ heading, scopeControl, filter, onFilterChange }} />
      ) : (
        <div className="flex items-center gap-2">
          {heading}
          <ConditionalTooltip show message={FILTER_TOOLTIP}>
            <FiltersButton
              iconOnly
              aria-haspopup="dialog"
              className="text-secondary"
              onPointerEnter={prepare}
              // As a transition, this line stays until the toolbar can take its place.
              onClick={() => startTransition(() => setIsWanted(true))}
            />
          </ConditionalTooltip>
          {scopeControl}
        </div>
      )}
    </Suspense>
  )
}
