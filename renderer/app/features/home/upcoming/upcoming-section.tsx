/*
 * Shows the upcoming events page by page, with controls to turn pages and to refresh. Events come
 * from `useMyCalendarEvents`, are cut to a page first and only then grouped into days, so a day
 * can continue on the next page. A failed load replaces the list only when there are no events;
 * otherwise a banner stands above those already there.
 */
import { useIsFetching } from '@tanstack/react-query'
import { ChevronLeft, ChevronRight, RefreshCw } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, IconButton, OfflineErrorState, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isNetworkError } from '../../../base/session/is-network-error.ts'
import { isMeetingListQuery, refreshMeetingLists } from '../../meeting-records/meeting-caches.ts'
import { MeetingsListSkeleton } from '../lists/meetings-list-skeleton.tsx'
import { RefreshFailureBanner } from '../lists/refresh-failure-banner.tsx'
import { SectionHeading } from '../lists/section-heading.tsx'
import { useHomeSectionVisibleMark } from '../lists/use-home-section-visible-mark.ts'
import { groupUpcomingEventsByDay, paginateUpcomingEvents } from './day-groups.ts'
import { UpcomingDayGroupList } from './upcoming-day-group-list.tsx'
import { useMyCalendarEvents } from './use-my-calendar-events.ts'

/** The user's next events, a few at a time. The `prompts` stand between the heading and the list. */
export function UpcomingSection({ mountedAt, prompts }: { mountedAt: number; prompts: ReactNode }) {
  const { displayEvents, isLoading, isFetching, error, refetch } = useMyCalendarEvents()
  // Holds the wish, not the page shown. When six events shrink to five, a requested page 1 is
  // shown as page 0, so everything below uses the `page` that comes back from
  // `paginateUpcomingEvents`.
  const [requestedPage, setRequestedPage] = useState(0)
  const { events, page, pageCount, totalEvents } = paginateUpcomingEvents(displayEvents, requestedPage)
  useHomeSectionVisibleMark('home_upcoming', { mountedAt, isLoading, itemCount: events.length })
  // Also serves as `onUpdate` of the list, so a change made in a row fetches the events again.
  const reload = () => detach(refetch(), 'load the events again')

  // The skeleton goes before both error and list. Only the first page asks for an empty today, as
  // a later page without events of today would otherwise claim that there are none.
  return (
    <section aria-labelledby="upcoming-title" className="flex flex-col gap-3">
      <SectionHeading id="upcoming-title" title={translate('desktop:home.upcoming', 'Upcoming')}>
        <Pager page={page} pageCount={pageCount} onChange={setRequestedPage} />
        <RefreshButton />
      </SectionHeading>
      {prompts}
      {error && totalEvents > 0 && (
        <RefreshFailureBanner
          text={
            isNetworkError(error)
              ? translate('desktop:home.offline', 'You appear to be offline')
              : translate('desktop:home.refreshFailed', 'Failed to refresh events')
          }
          isRetrying={isFetching}
          onRetry={reload}
        />
      )}
      {isLoading ? (
        <MeetingsListSkeleton rowsPerGroup={[2, 2]} />
      ) : error && totalEvents === 0 ? (
        <LoadFailure error={error} isRetrying={isFetching} onRetry={reload} />
      ) : (
        <UpcomingDayGroupList groups={groupUpcomingEventsByDay(events, { includeEmptyToday: page === 0 })} onUpdate={reload} />
      )}
    </section>
  )
}

/**
 * Steps from the page shown, so a click moves by one even after the list has shrunk. `pageCount`
 * is at least 1, which disables both arrows when there are no events.
 */
function Pager({ page, pageCount, onChange }: { page: number; pageCount: number; onChange(page: number): void }) {
  return (
    <div role="group" aria-label={translate('desktop:home.pages', 'Upcoming event pages')} className="flex text-secondary">
      <IconButton
        icon={ChevronLeft}
        variant="ghost"
        size="md"
        aria-label={translate('desktop:home.previousEvents', 'Previous events')}
        disabled={page === 0}
        onClick={() => onChange(page - 1)}
      />
      <IconButton
        icon={ChevronRight}
        variant="ghost"
        size="md"
        aria-label={translate('desktop:home.nextEvents', 'Next events')}
        disabled={page === pageCount - 1}
        onClick={() => onChange(page + 1)}
      />
    </div>
  )
}

function RefreshButton() {
  // Counts the running fetches of all queries that `isMeetingListQuery` accepts, so the icon can
  // also spin for a list other than this one.
  const isRefreshing = useIsFetching({ predicate: isMeetingListQuery }) > 0
  const label = translate('desktop:home.refresh', 'Refresh meetings')
  // The tooltip hangs on the span, since the disabled button would not react to the pointer and
  // the text about refreshing would never appear.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span className="inline-flex text-secondary">
          <IconButton
            icon={RefreshCw}
            variant="ghost"
            size="md"
            data-testid="refresh-meetings-button"
            aria-label={label}
            disabled={isRefreshing}
            onClick={() => detach(refreshMeetingLists(), 'refresh the meetings')}
            className={cn(isRefreshing && '*:animate-spin')}
          />
        </span>
      </TooltipTrigger>
      <TooltipContent side="bottom">{isRefreshing ? translate('desktop:home.refreshing', 'Refreshing meetings') : label}</TooltipContent>
    </Tooltip>
  )
}

/**
 * Stands in for the list when nothing could be loaded. Being offline has its own view, and other
 * errors get an alert whose button is blocked while a retry runs.
 */
function LoadFailure({ error, isRetrying, onRetry }: { error: Error; isRetrying: boolean; onRetry(): void }) {
  if (isNetworkError(error)) return <OfflineErrorState isRetrying={isRetrying} onRetry={onRetry} />
  return (
    <div role="alert" className="flex flex-col items-center gap-3 rounded-card border py-8">
      <p className="text-error">{translate('desktop:home.loadFailed', 'Failed to load events')}</p>
      <Button variant="outline" disabled={isRetrying} onClick={onRetry}>
        {translate('shared:actions.retry', 'Retry')}
      </Button>
    </div>
  )
}
