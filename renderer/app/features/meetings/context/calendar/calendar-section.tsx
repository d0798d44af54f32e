/*
 * Renders the calendar part of a meeting's context: a heading named after the provider, then
 * either a loading line or the event's details. Joining the call and opening the calendar both go
 * through the desktop bridge, and a failure of either ends in a toast. Linking an event is left to
 * the caller through onLinkCalendar.
 */
import { LoaderCircle } from 'lucide-react'
import { resolveConferencingProvider } from '#packages/conferencing/index.ts'
import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'
import { Button, ConferencingProviderIcon, toast } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { AddButton, ContextSection } from '../context-section.tsx'
import { CalendarProviderIcon } from './calendar-provider-icon.tsx'
import { resolveCalendarProvider } from './calendar-provider.ts'

export interface CalendarSectionProps {
  /**
   * Adds a status beside the heading and nothing more; the buttons stay usable meanwhile.
   */
  isMutating: boolean
  /**
   * While true, the loading line takes the place of all details, including the button to join.
   */
  isCalendarLoading: boolean
  calendarEvent: CalendarEvent | undefined
  /**
   * Shown only together with an event, under its title.
   */
  meetingSchedule: string
  /**
   * Enough by itself for the button to join, even when no event is linked.
   */
  meetingUrl?: string | null
  meetingPlatform?: string | null
  /**
   * Decides what follows the details: with an event, a way to change it; without one, a way to
   * link it. When false, a missing event is stated as "Not linked" and an existing one gets no
   * extra line.
   */
  canLinkCalendar: boolean
  onLinkCalendar: () => void
}

/** A meeting's calendar event, with the ways into the call and into the calendar. */
export function CalendarSection(props: CalendarSectionProps) {
  const { calendarEvent, isMutating, isCalendarLoading } = props
  // Without an event or its link the label is the generic one, so the heading reads "Calendar
  // event" and may become "Google Calendar event" once the event has loaded.
  const heading = `${resolveCalendarProvider(calendarEvent?.html_link).label} event`
  return (
    <ContextSection heading={heading} status={isMutating && <Busy>Saving</Busy>}>
      {isCalendarLoading ? (
        <div className="px-2 py-1.5 text-table-cell">
          <Busy>Loading calendar event</Busy>
        </div>
      ) : (
        <EventDetails {...props} />
      )}
    </ContextSection>
  )
}

function EventDetails({
  calendarEvent,
  meetingSchedule,
  meetingUrl,
  meetingPlatform,
  canLinkCalendar,
  onLinkCalendar
}: CalendarSectionProps) {
  // The meeting's own platform goes before the event's provider; an empty one counts as missing.
  const conferencing = resolveConferencingProvider(meetingPlatform || calendarEvent?.conferencing_provider, meetingUrl)
  const eventLink = calendarEvent?.html_link
  return (
    <>
      {calendarEvent && (
        <div className="px-2 pb-1">
          <p className="own-direction text-left text-small font-medium wrap-anywhere">{calendarEvent.title}</p>
          <p className="text-table-cell text-secondary">{meetingSchedule}</p>
        </div>
      )}
      {(meetingUrl || eventLink) && (
        <div className="flex gap-2 px-2 py-1.5">
          {meetingUrl && (
            <Button size="sm" aria-label={`Join ${conferencing.label}`} onClick={() => open(meetingUrl, 'Could not open this meeting')}>
              <ConferencingProviderIcon decorative provider={conferencing.provider} className="text-current" />
              Join
            </Button>
          )}
          {eventLink && (
            <Button
              variant="outline"
              size="sm"
              aria-label={`Open ${resolveCalendarProvider(eventLink).label}`}
              onClick={() => open(eventLink, 'Could not open this calendar event')}
            >
              <CalendarProviderIcon decorative htmlLink={eventLink} />
              Open calendar
            </Button>
          )}
        </div>
      )}
      {canLinkCalendar && calendarEvent && (
        <Button variant="text" size="sm" className="mx-2" onClick={onLinkCalendar}>
          Change linked event
        </Button>
      )}
      {canLinkCalendar && !calendarEvent && <AddButton onClick={onLinkCalendar}>Link event</AddButton>}
      {!canLinkCalendar && !calendarEvent && <p className="px-2 py-1 text-table-cell text-secondary">Not linked</p>}
    </>
  )
}

/**
 * The status role lets screen readers announce the text when it appears, while the spinning icon
 * is hidden from them.
 */
function Busy({ children }: { children: string }) {
  return (
    <span role="status" className="flex items-center gap-1.5 text-secondary">
      <LoaderCircle aria-hidden className="size-3 animate-spin" />
      {children}
    </span>
  )
}

/**
 * Within this module the name hides the browser's window.open.
 */
function open(link: string, failure: string): void {
  const tell = () => toast({ variant: 'destructive', description: failure })
  // The bridge can fail in two ways, by answering without success or by rejecting, and both lead
  // to the same toast. The click handlers do not wait for the promise, so it is handed to detach.
  detach(
    window.desktopBridge.openExternal(link).then(({ success }) => success || tell(), tell),
    'open the link'
  )
}
