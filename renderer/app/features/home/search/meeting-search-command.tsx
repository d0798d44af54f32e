/*
 * Searches recorded meetings from a dialog and opens the one that is picked. Typed text is
 * trimmed, waits until it settles, and then becomes the filters of a query for the first page of
 * past meetings; an empty text gives the recent ones. While the typed and the settled text differ,
 * or a search is under way, placeholder rows cover the results, so that hits of an earlier text
 * are not taken for those of the present one.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useNavigate } from '@tanstack/react-router'
import dayjs from 'dayjs'
import { ArrowDown, ArrowUp, FileText } from 'lucide-react'
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { anyOf, fieldFilter } from '#packages/list-filter/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import {
  Button,
  CommandDialog,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  DialogDescription,
  DialogTitle,
  Kbd,
  KbdGroup,
  Skeleton
} from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { startOfMeeting } from '../../meeting-records/start-of-meeting.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { meetingsOfPages, pastMeetingsPage } from '../../meeting-records/use-infinite-meetings.ts'
import { RECORDED_MEETING_FILTERS } from '../lists/recorded-meetings.ts'

/**
 * Each keystroke starts this wait again, so a word typed quickly costs one request and not one for
 * each letter.
 */
const SETTLE_MS = 250
/**
 * Both limits only cut what is shown. The request is the same page either way, so twenty recent
 * meetings give eight rows, and twenty hits give twelve.
 */
const MAX_RECENT = 8
const MAX_FOUND = 12

interface MeetingSearchCommandProps {
  open: boolean
  onOpenChange(open: boolean): void
}

/** The window's search for recorded meetings. */
export function MeetingSearchCommand({ open, onOpenChange }: MeetingSearchCommandProps) {
  return (
    <CommandDialog open={open} onOpenChange={onOpenChange} hideCloseButton>
      <DialogTitle className="sr-only">{translate('desktop:meetingSearch.title', 'Search meetings')}</DialogTitle>
      <DialogDescription className="sr-only">
        {translate('desktop:meetingSearch.description', 'Find a recorded meeting by its title or description.')}
      </DialogDescription>
      <MeetingSearch onClose={() => onOpenChange(false)} />
    </CommandDialog>
  )
}

/** Begins anew each time the palette opens. */
function MeetingSearch({ onClose }: { onClose(): void }) {
  const navigate = useNavigate()
  const [text, setText] = useState('')
  const query = text.trim()
  // Trimming comes first, so a space typed at the end changes neither text and starts no new
  // search.
  const settledQuery = useSettled(query)
  // One match is enough, in the title or in the description. Without a text there is no user
  // filter, and the query is the one for recent meetings.
  const userFilters = settledQuery
    ? [anyOf(fieldFilter('title', 'CONTAINS', settledQuery), fieldFilter('description', 'CONTAINS', settledQuery))]
    : []
  // The filters are part of what is asked, so a new settled text is a new query. The previous
  // answer stays as placeholder data meanwhile, which keeps `isLoading` false after the first
  // load.
  const { data, isLoading, isFetching, error, refetch } = useQuery({
    ...pastMeetingsPage({ additionalANDFilters: RECORDED_MEETING_FILTERS, userFilters }, 1),
    placeholderData: keepPreviousData
  })
  // The helper takes a list of pages, so the single page is wrapped. Before the first answer it
  // gets undefined instead of a list holding undefined.
  const meetings = meetingsOfPages(data && [data]).map((meeting) => meeting.data)
  // The first part covers the wait before the text settles, the second the request itself, which
  // `isLoading` misses because of the placeholder data. With an empty text a refetch in the
  // background leaves the recent rows standing.
  const isSearching = query !== settledQuery || (query !== '' && isFetching)
  const label = translate('desktop:meetingSearch.title', 'Search meetings')

  // Closes the palette before the page changes, so that it does not lie over the meeting. The
  // navigation is not awaited; `detach` takes its promise along with a name for the action.
  const open = (meetingId: string) => {
    onClose()
    detach(navigate({ to: '/meetings/$meetingId', params: { meetingId } }), 'open a meeting')
  }

  // The order of the cases matters: searching wins over an old error, so "Try again" with a text
  // gives way to placeholder rows, and an error wins over rows that may still be held from before.
  return (
    <>
      <CommandInput
        value={text}
        onValueChange={setText}
        clearable
        placeholder={translate('desktop:meetingSearch.placeholder', 'Search meetings...')}
        aria-label={label}
      />
      <CommandList className="max-h-[min(29rem,calc(80vh-7rem))] py-2">
        {isLoading || isSearching ? (
          <SearchingRows />
        ) : error ? (
          <div className="flex flex-col items-center gap-3 py-6">
            <p className="text-table-cell text-secondary">{translate('desktop:meetingSearch.failed', "Couldn't load meetings")}</p>
            <Button variant="outline" onClick={() => detach(refetch(), 'load the meetings again')}>
              {translate('shared:actions.tryAgain', 'Try again')}
            </Button>
          </div>
        ) : (
          <>
            <CommandEmpty className="text-secondary">
              {query
                ? translate('desktop:meetingSearch.noneFound', 'No meetings found.')
                : translate('desktop:meetingSearch.none', 'No recorded meetings yet.')}
            </CommandEmpty>
            {meetings.length > 0 && (
              <CommandGroup
                heading={
                  query
                    ? translate('desktop:meetingSearch.found', 'Meetings')
                    : translate('desktop:meetingSearch.recent', 'Recent meetings')
                }
              >
                {meetings.slice(0, query ? MAX_FOUND : MAX_RECENT).map((meeting) => (
                  <MeetingItem key={meeting.id} meeting={meeting} onSelect={() => open(meeting.id)} />
                ))}
              </CommandGroup>
            )}
          </>
        )}
      </CommandList>
      <Keys />
    </>
  )
}

/** The text once nothing has been typed for a moment. */
function useSettled(text: string): string {
  // Starts out settled, so the first request for the recent meetings goes out without the wait.
  const [settled, setSettled] = useState(text)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), SETTLE_MS)
    // Drops the pending timer when the text changes again or the palette closes. Without it each
    // intermediate text would settle in turn.
    return () => clearTimeout(timer)
  }, [text])
  return settled
}

function MeetingItem({ meeting, onSelect }: { meeting: Meeting; onSelect(): void }) {
  // An empty title becomes null here, so that it gets the fallback as a missing one does.
  const title = titleOrFallback(meeting.title || null)
  const start = dayjs(startOfMeeting(meeting))
  // The description belongs in the value because a meeting can be found by it alone, and the id
  // keeps rows apart that share a title: two calls become "Call  m0" and "Call  m1".
  return (
    <CommandItem value={`${title} ${meeting.description ?? ''} ${meeting.id}`} onSelect={onSelect}>
      <span className="grid size-8 shrink-0 place-items-center rounded-control border bg-secondary">
        <FileText aria-hidden />
      </span>
      <span className="flex min-w-0 flex-col">
        <span className="own-direction truncate text-left">{title}</span>
        <span className="text-caption text-secondary">
          {start.isValid() ? start.format('MMM D, h:mm A') : translate('desktop:meetingSearch.recorded', 'Recorded meeting')}
        </span>
      </span>
    </CommandItem>
  )
}

/**
 * The hidden text and the label tell a screen reader that the search runs, since the grey bars say
 * nothing. The widths serve as keys and must stay distinct.
 */
function SearchingRows() {
  const label = translate('desktop:meetingSearch.searching', 'Searching meetings')
  return (
    <div role="status" aria-label={label} className="flex flex-col px-2">
      <span className="sr-only">{label}</span>
      {['w-1/2', 'w-2/3', 'w-2/5'].map((width) => (
        <div key={width} className="flex items-center gap-2 p-2">
          <Skeleton className="size-8" />
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className={`h-3.5 ${width}`} />
            <Skeleton className="h-3 w-24" />
          </div>
        </div>
      ))}
    </div>
  )
}

/**
 * Only shows which keys work; it handles no key press itself.
 */
function Keys() {
  return (
    <footer className="flex items-center gap-4 border-t px-3 py-2 text-caption text-secondary">
      <span className="flex items-center gap-1.5">
        <KbdGroup>
          <Kbd>
            <ArrowUp aria-hidden />
          </Kbd>
          <Kbd>
            <ArrowDown aria-hidden />
          </Kbd>
        </KbdGroup>
        {translate('desktop:meetingSearch.select', 'Select')}
      </span>
      <span className="flex items-center gap-1.5">
        <Kbd>{translate('desktop:meetingSearch.enter', 'Enter')}</Kbd>
        {translate('desktop:meetingSearch.open', 'Open')}
      </span>
    </footer>
  )
}
