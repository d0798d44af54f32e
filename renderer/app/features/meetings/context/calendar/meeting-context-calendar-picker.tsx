/*
 * Lists the calendar events that a meeting can be linked to, with the event it already has above
 * the search box. The search hook supplies the events and the meetings behind them, and the link
 * rules decide which rows are disabled and which title the meeting takes. Picking a row sends the
 * link request, then saves the title, then tells the parent, in that order. The linked event's row
 * unlinks it by a request of its own. The parent hears of successes only; failures end in a toast
 * and leave the picker open.
 */
import { Unlink } from 'lucide-react'
import { useState, type UIEvent } from 'react'
import type { CalendarEvent, Meeting } from '#packages/openapi-client/operations/index.ts'
import { Badge, Button, cn, Command, CommandInput, CommandItem, CommandList, Spinner, toast } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { formatEventTime } from '../../../meeting-records/calendar-events/format-event-time.ts'
import { getCalendarEventAssociationDisabledReason, getCalendarEventTitleUpdate } from './link-rules.ts'
import { useAssociateCalendarEvent, useDisassociateCalendarEvent } from './use-calendar-event-link.ts'
import { useCalendarEventSearch } from './use-calendar-event-search.ts'

/**
 * How close to the end of the list the user must scroll before the next page is requested.
 */
const NEXT_PAGE_DISTANCE_PX = 50

interface MeetingContextCalendarPickerProps {
  meeting: Meeting
  linkedEvent: CalendarEvent | undefined
  onLinked: () => void
  onUnlinked: () => void
  onTitleSave: (title: string) => Promise<unknown>
}

/** Chooses the calendar event that an ad-hoc meeting belongs to. */
export function MeetingContextCalendarPicker({
  meeting,
  linkedEvent,
  onLinked,
  onUnlinked,
  onTitleSave
}: MeetingContextCalendarPickerProps) {
  const search = useCalendarEventSearch({ meetingStartsAt: meeting.starts_at })
  const { associate } = useAssociateCalendarEvent()
  const [isLinking, setIsLinking] = useState(false)
  // The linked event has its own row above the search, so it is left out here. Without one, the
  // comparison is with undefined and no event is dropped.
  const events = search.events.filter(({ id }) => id !== linkedEvent?.id)

  async function link(event: CalendarEvent): Promise<void> {
    // The spinner replaces the rows while this is set, so a second event can't be picked during
    // the request. It stays set after a success, when onLinked takes the user away from this view.
    setIsLinking(true)
    try {
      await associate({ body: { adhoc_meeting_id: meeting.id, user_calendar_event_id: event.id } })
    } catch {
      // Brings the rows back for another try. The return below keeps a failed link from renaming
      // the meeting or leaving the picker.
      setIsLinking(false)
      return toast({ variant: 'destructive', description: 'Failed to link calendar event' })
    }
    // Undefined when the meeting has a name of its own or the event has no title, and then nothing
    // is saved.
    const title = getCalendarEventTitleUpdate(meeting.title, event.title)
    // The page tells of a title that it could not save; the link stands.
    if (title) await onTitleSave(title).catch(() => {})
    search.setSearchQuery('')
    onLinked()
  }

  function loadMoreNearEnd({ currentTarget: list }: UIEvent<HTMLElement>): void {
    // With 1000 px of content, 560 scrolled past and 400 visible, 40 px are left; that is within
    // 50, so more is loaded.
    const isNearEnd = list.scrollHeight - list.scrollTop - list.clientHeight <= NEXT_PAGE_DISTANCE_PX
    // Scroll events keep coming near the end, so a page that is already on its way is not
    // requested again.
    if (isNearEnd && search.hasNextPage && !search.isFetchingNextPage) detach(search.fetchNextPage(), 'load more calendar events')
  }

  return (
    <>
      {linkedEvent && <LinkedEvent meetingId={meeting.id} event={linkedEvent} onUnlinked={onUnlinked} />}
      <Command shouldFilter={false} className="min-h-0">
        <CommandInput autoFocus placeholder="Search calendar events..." value={search.searchQuery} onValueChange={search.setSearchQuery} />
        <CommandList className="p-1" onScroll={loadMoreNearEnd}>
          {search.isLoading || isLinking ? (
            <Spinner aria-label="Loading calendar events" className="mx-auto my-6" />
          ) : events.length === 0 ? (
            <p className="py-6 text-center text-small text-secondary">
              {search.searchQuery ? 'No matching events' : 'No calendar events found'}
            </p>
          ) : (
            <>
              {events.map((event) => {
                // When no meeting is found for the event, the rule gives no reason and the row
                // stays selectable.
                const reason = getCalendarEventAssociationDisabledReason(search.linkedMeetingsById.get(event.meeting_id ?? '')?.data)
                return (
                  <CommandItem
                    key={event.id}
                    value={event.id}
                    disabled={reason !== undefined}
                    className={cn(reason && 'bg-secondary text-secondary data-[disabled=true]:opacity-100')}
                    onSelect={() => detach(link(event), 'link the calendar event')}
                  >
                    <EventLines event={event} disabledReason={reason} />
                  </CommandItem>
                )
              })}
              {search.isFetchingNextPage && <Spinner aria-label="Loading more events" className="mx-auto my-2" />}
            </>
          )}
        </CommandList>
      </Command>
    </>
  )
}

function LinkedEvent({ meetingId, event, onUnlinked }: { meetingId: string; event: CalendarEvent; onUnlinked: () => void }) {
  const { disassociate } = useDisassociateCalendarEvent()
  // Kept apart from the picker's isLinking, so the search results stay visible while the event is
  // being unlinked.
  const [isUnlinking, setIsUnlinking] = useState(false)

  async function unlink(): Promise<void> {
    setIsUnlinking(true)
    try {
      await disassociate({ body: { meeting_id: meetingId, user_calendar_event_id: event.id } })
      onUnlinked()
    } catch {
      // Cleared on failure only, since a success makes the parent leave this view.
      setIsUnlinking(false)
      toast({ variant: 'destructive', description: 'Failed to unlink calendar event' })
    }
  }

  return (
    <div className="flex items-center gap-3 border-b px-3 py-2.5 text-table-cell">
      <EventLines event={event} />
      <Button variant="outline" size="sm" isLoading={isUnlinking} onClick={() => detach(unlink(), 'unlink the calendar event')}>
        {!isUnlinking && <Unlink aria-hidden />}
        {isUnlinking ? 'Unlinking…' : 'Unlink'}
      </Button>
    </div>
  )
}

/**
 * Shared by the linked event and the search results; only the results pass a reason. An event
 * without an end shows no time.
 */
function EventLines({ event, disabledReason }: { event: CalendarEvent; disabledReason?: string }) {
  return (
    <div className="min-w-0 flex-1">
      <p className="own-direction truncate text-left font-medium">{event.title}</p>
      <p className="flex items-center gap-2 text-caption text-secondary">
        {event.ends_at && formatEventTime(event.starts_at, event.ends_at, event.is_all_day_event)}
        {disabledReason && (
          <Badge variant="secondary" size="xs">
            {disabledReason}
          </Badge>
        )}
      </p>
    </div>
  )
}
