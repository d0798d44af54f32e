import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { useConversationListSchema } from '../../filters/meeting-fields/use-conversation-list-schema.ts'
import type { RegularFilterValue } from '../../filters/model/regular-filter.ts'
import { RegularFilterProvider, useRegularFilter } from '../../filters/regular/regular-filter-provider.tsx'
import { ListViewToolbar } from '../../filters/toolbar/list-view-toolbar.tsx'
import { usePastMeetingsFilterStore } from './past-meetings-filter-store.ts'

const TIME_ZONE = Intl.DateTimeFormat().resolvedOptions().timeZone

interface PastMeetingsToolbarProps {
  heading: ReactNode
  scopeControl: ReactNode
  filter: RegularFilterValue
  onFilterChange(filter: RegularFilterValue): void
}

/** The filters of the past meetings. Unless some are set already, it comes with a press on their button, and so with its picker open. */
export function PastMeetingsToolbar({ heading, scopeControl, filter, onFilterChange }: PastMeetingsToolbarProps) {
  const { filterFields, isLoading, isUnavailable } = useConversationListSchema()
  const [isPickerOpen, setIsPickerOpen] = useState(filter.elements.length === 0)
  const visible = usePastMeetingsFilterStore(({ isRowVisible }) => isRowVisible)
  const onVisibleChange = (isRowVisible: boolean) => usePastMeetingsFilterStore.setState({ isRowVisible })
  return (
    <RegularFilterProvider fields={filterFields} value={filter} onChange={onFilterChange} readOnly={isUnavailable} timezone={TIME_ZONE}>
      <RoomForFilters>
        <ListViewToolbar
          variant="iconOnly"
          isLoading={isLoading}
          disabled={isUnavailable}
          beforeControls={heading}
          filterProps={{
            popoverAlign: 'end',
            open: isPickerOpen,
            onOpenChange: setIsPickerOpen,
            detailsVisibility: { visible, onVisibleChange }
          }}
          afterControls={scopeControl}
        />
      </RoomForFilters>
    </RegularFilterProvider>
  )
}

/**
 * Low on the page, a new badge would lie under the chat's bar, with no room for its panel or for what it finds. So the page moves up, and
 * back once there are no filters.
 */
function RoomForFilters({ children }: { children: ReactNode }) {
  const toolbar = useRef<HTMLDivElement>(null)
  const count = useRegularFilter('RoomForFilters').filter.elements.length
  const hasFilters = count > 0
  const placedCount = useRef(count)
  useLayoutEffect(() => {
    const page = toolbar.current!.closest('[data-scroll-restoration-id]')
    if (!hasFilters || !page) return
    const before = page.scrollTop
    return () => void (page.scrollTop = Math.min(page.scrollTop, before))
  }, [hasFilters])
  useLayoutEffect(() => {
    // Whoever comes back to filters stays where the page was left.
    if (count > 0 && count !== placedCount.current) toolbar.current!.scrollIntoView({ block: 'nearest' })
    placedCount.current = count
  }, [count])
  return (
    <div ref={toolbar} className="scroll-mt-2 scroll-mb-64">
      {children}
    </div>
  )
}
