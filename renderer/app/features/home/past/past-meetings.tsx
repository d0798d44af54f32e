/*
 * Joins the user's filter, the backend's pages and the meetings handed in from outside into one
 * list under days. The filter lives in a store; PastMeetings turns it into query filters and
 * passes them to MeetingList with those of the caller. MeetingList loads the pages, merges the
 * additional meetings into them and draws a skeleton, a message or the days. PastDays reports the
 * meetings it has drawn back to the query, and the end of the list asks for the next page.
 */
import { useNavigate } from '@tanstack/react-router'
import { lazy, useCallback, useMemo, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { buildConversationControlFilters } from '#packages/list-filter/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { cn, OfflineErrorState } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isNetworkError } from '../../../base/session/is-network-error.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { conversationSortFieldsToApi, DEFAULT_CONVERSATION_SORT } from '../../filters/meeting-fields/field-ids.ts'
import type { RegularFilterValue } from '../../filters/model/regular-filter.ts'
import { refreshMeetingLists } from '../../meeting-records/meeting-caches.ts'
import { meetingsOfPages, useInfinitePastMeetings, type PastMeetingListOptions } from '../../meeting-records/use-infinite-meetings.ts'
import { MeetingsListSkeleton } from '../lists/meetings-list-skeleton.tsx'
import { RefreshFailureBanner } from '../lists/refresh-failure-banner.tsx'
import { useHomeSectionVisibleMark } from '../lists/use-home-section-visible-mark.ts'
import { useLoadState } from '../lists/use-load-state.ts'
import { CompactPastMeetingRow } from './compact-past-meeting-row.tsx'
import { EmptyMeetingsState, ErrorMeetingsState } from './list-states.tsx'
import { LoadMoreSentinel } from './load-more-sentinel.tsx'
import { mergeMeetings } from './merge-meetings.ts'
import { PastDays } from './past-days.tsx'
import { usePastMeetingsFilterStore } from './past-meetings-filter-store.ts'
import { PastMeetingsHeading } from './past-meetings-heading.tsx'
import { UnsyncedDrafts } from './unsynced-drafts.tsx'

/**
 * Fetched only when a list that is not compact draws its first row. Until then the row suspends,
 * and the Suspense around each day's rows in PastDays catches that. lazy wants a default export,
 * so the named one is wrapped.
 */
const PastMeetingRow = lazy(async () => ({ default: (await import('./full-row/past-meeting-row.tsx')).PastMeetingRow }))

/**
 * One array for all renders: the merge below is memoised on it, and a fresh empty array would
 * merge and group everything again each time.
 */
const NO_MEETINGS: MeetingEntry[] = []
const SORTERS = conversationSortFieldsToApi(DEFAULT_CONVERSATION_SORT)

interface PastMeetingsProps extends Pick<PastMeetingListOptions, 'additionalANDFilters' | 'userFilters'> {
  title: string
  /** Stands after the filter's button. */
  scopeControl?: ReactNode
  /** Rows without a picture of the meeting's video. */
  compact?: boolean
  /** Are shown among the loaded ones. */
  additionalMeetings: MeetingEntry[]
  /** Their rows are marked as interrupted. */
  meetingsNeedingActionIds?: ReadonlySet<string>
  stableRenderMarkStartedAt: number
}

/** The past meetings, newest day first. More of them load as the user scrolls. */
export function PastMeetings({ title, scopeControl, ...list }: PastMeetingsProps) {
  const { filter } = usePastMeetingsFilterStore()
  // setState merges, so whether the filter row is visible stays as it was.
  const setFilter = (next: RegularFilterValue) => usePastMeetingsFilterStore.setState({ filter: next })
  const controlFilters = buildConversationControlFilters(filter, '')
  // Two conditions that look alike are kept apart. What is sent to the backend decides whether the
  // additional meetings are left out; what the user has set decides whether there is something to
  // clear. Clearing empties the elements and keeps the filter's type and operator.
  return (
    <>
      <PastMeetingsHeading title={title} scopeControl={scopeControl} filter={filter} onFilterChange={setFilter} />
      <MeetingList
        {...list}
        userFilters={[...(list.userFilters ?? []), ...controlFilters]}
        // Nobody has asked whether these match the filter.
        additionalMeetings={controlFilters.length > 0 ? NO_MEETINGS : list.additionalMeetings}
        onClearFilters={filter.elements.length > 0 ? () => setFilter({ ...filter, elements: [] }) : undefined}
      />
    </>
  )
}

interface MeetingListProps extends Omit<PastMeetingsProps, 'title' | 'scopeControl'> {
  /** Is there while the user has set a filter. */
  onClearFilters?(): void
}

/**
 * Props not named here go to the query as options. A new prop that only concerns display must
 * therefore be taken out by name.
 */
function MeetingList({
  additionalMeetings,
  meetingsNeedingActionIds,
  stableRenderMarkStartedAt,
  compact,
  onClearFilters,
  ...filters
}: MeetingListProps) {
  const navigate = useNavigate()
  const query = useInfinitePastMeetings({ ...filters, sorters: SORTERS })
  const Row = compact ? CompactPastMeetingRow : PastMeetingRow
  const { pages, isFetching, isFetchingNextPage, refetch } = query
  const { isLoading, error } = useLoadState(query)
  // Memoised because PastDays groups by this array and reports its drawn meetings again when the
  // groups change. Additional meetings are sorted in at once, even when older than the last loaded
  // page: with pages down to the 5th, one from the 3rd stands last until the next page brings its
  // neighbours.
  const meetings = useMemo(() => mergeMeetings(meetingsOfPages(pages), additionalMeetings), [pages, additionalMeetings])
  // Looks again whether the computer has come to another time zone.
  useRelativeTime()
  // Read on each render and used as the key of PastDays. The meetings themselves do not change
  // with the zone, so their memoised groups would keep the old days; a new key mounts the list
  // afresh and groups them again.
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  useHomeSectionVisibleMark('home_past', { mountedAt: stableRenderMarkStartedAt, isLoading, itemCount: meetings.length })

  // Asks for the next page only. The end of the list uses it both when it comes into view and for
  // the retry after a failure, while the banner and the empty state use refetch.
  const loadMore = () => detach(query.fetchNextPage(), 'load more meetings')
  // Keeps its identity between renders, as it is handed to each row and to the drafts.
  const open = useCallback(
    (meetingId: string) => detach(navigate({ to: '/meetings/$meetingId', params: { meetingId } }), 'open a meeting'),
    [navigate]
  )

  // An error takes one of two forms: a banner above meetings that are there, or a message in their
  // place when there are none. The skeleton goes before both the message and the days, even if
  // additional meetings have arrived already. After a failed next page the sentinel is replaced by
  // a retry button, so that scrolling does not repeat the request by itself. The drafts are left
  // out while a filter is set, and otherwise show whatever state the list is in.
  return (
    // A page that got shorter with each pick would slide the filter's panel away under the pointer.
    <div
      data-scroll-restoration-id="past-meetings-list"
      className={cn('flex flex-col gap-4', onClearFilters && 'min-h-[calc(100vh-16rem)]')}
    >
      {!onClearFilters && <UnsyncedDrafts listed={meetings} onOpen={open} />}
      {error && meetings.length > 0 && <RefreshFailureBanner text={staleText(error)} isRetrying={isFetching} onRetry={refetch} />}
      {isLoading ? (
        <MeetingsListSkeleton withThumbnail />
      ) : meetings.length === 0 ? (
        <NoMeetings error={error} isRetrying={isFetching} onRetry={refetch} onClearFilters={onClearFilters} />
      ) : (
        <PastDays key={timeZone} meetings={meetings} onDrawn={query.setInSight}>
          {(meeting) => (
            <Row
              key={meeting.data.id}
              meeting={meeting}
              needsAction={meetingsNeedingActionIds?.has(meeting.data.id)}
              onClick={open}
              onPrivacyUpdated={refresh}
            />
          )}
        </PastDays>
      )}
      {query.hasNextPage &&
        (query.isFetchNextPageError ? (
          // The banner at the top is out of sight from here.
          <ErrorMeetingsState isRetrying={isFetchingNextPage} onRetry={loadMore} />
        ) : (
          <LoadMoreSentinel isReady={!isFetchingNextPage} isLoading={isFetchingNextPage} pageCount={pages.length} onReached={loadMore} />
        ))}
    </div>
  )
}

interface NoMeetingsProps extends Pick<MeetingListProps, 'onClearFilters'> {
  error: Error | null
  isRetrying: boolean
  onRetry(): void
}

/**
 * Explains an empty list, and the order of the checks matters. An error comes first, because a
 * request that failed says nothing about whether meetings exist or match. Then comes the filter,
 * which can be cleared from here.
 */
function NoMeetings({ error, onClearFilters, ...retrying }: NoMeetingsProps) {
  if (error) return isNetworkError(error) ? <OfflineErrorState {...retrying} /> : <ErrorMeetingsState {...retrying} />
  if (onClearFilters) {
    return (
      <EmptyMeetingsState
        title={translate('desktop:home.past.noMatch.title', 'No matching past meetings')}
        description={translate(
          'desktop:home.past.noMatch.description',
          'No past meetings match these filters. Try adjusting or clearing them to see all past meetings.'
        )}
        onClearFilters={onClearFilters}
      />
    )
  }
  // Reached only without an error and without a filter, so there is nothing to retry or clear.
  return (
    <EmptyMeetingsState
      title={translate('desktop:home.past.empty.title', 'No recorded meetings')}
      description={translate('desktop:home.past.empty.description', 'Your recorded meetings with transcripts will appear here.')}
    />
  )
}

/**
 * Stands outside the component, so the rows get the same function on each render. It refreshes the
 * meeting lists through their shared helper instead of refetching this query alone.
 */
function refresh(): void {
  detach(refreshMeetingLists(), 'refresh the meetings')
}

/**
 * Both texts say that saved meetings are showing, so this is for a list that has some. A first
 * page that loaded and a second that failed with status 500 give the latter text.
 */
function staleText(error: Error): string {
  return isNetworkError(error)
    ? translate('desktop:home.past.offline', 'You appear to be offline. Showing saved meetings.')
    : translate('desktop:home.past.refreshFailed', 'Couldn’t refresh meetings. Showing saved meetings.')
}
