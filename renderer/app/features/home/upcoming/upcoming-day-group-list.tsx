/*
 * Lays out day groups as sections, with the day on the left and its events on the right. Groups
 * and events are drawn in the order in which they come, and `onUpdate` is handed down unchanged to
 * the privacy menu of each row that has one.
 */
import { translate } from '#packages/i18n/index.ts'
import type { CalendarEventEntry } from '#packages/openapi-client/operations/index.ts'
import { RowPrivacyMenu } from '../lists/row-privacy-menu.tsx'
import { AccentBar, CalendarEventRow } from './calendar-event-row.tsx'
import type { DayGroup } from './day-groups.ts'
import { TodayMeetingRow } from './today-meeting-row.tsx'
import { useCalendarEventCard } from './use-calendar-event-card.ts'

/** The upcoming events, day by day. `onUpdate` is called after a change that the list should be read anew for. */
export function UpcomingDayGroupList({ groups, onUpdate }: { groups: DayGroup[]; onUpdate(): void }) {
  return (
    <div className="divide-y rounded-card border">
      {groups.map(({ key, weekday, dateLabel, isToday, events }) => {
        // Today's rows need the clock and the recording state, later ones don't. Since these are
        // two components, a row is mounted anew when its day becomes today.
        const Row = isToday ? TodayMeetingRow : CalendarEventCard
        // The empty text speaks of today because `groupUpcomingEventsByDay` creates another day's
        // group only along with its first event.
        return (
          <section key={key} className="flex py-1.5 pr-1.5 pl-4">
            <h3 className="flex w-18 shrink-0 flex-col py-2">
              <span className="font-medium">{isToday ? translate('desktop:home.today', 'Today') : weekday}</span>
              <span className="text-caption text-secondary">{dateLabel}</span>
            </h3>
            {events.length === 0 ? (
              <p data-testid="no-events-today" className="flex items-center gap-3 p-2 text-secondary">
                <AccentBar className="bg-quaternary" />
                {translate('desktop:home.noEventsToday', 'No events today')}
              </p>
            ) : (
              <ul className="min-w-0 flex-1">
                {events.map((item) => (
                  <Row key={item.key} event={item.event} onUpdate={onUpdate} />
                ))}
              </ul>
            )}
          </section>
        )
      })}
    </div>
  )
}

/** An event of a later day. */
function CalendarEventCard({ event, onUpdate }: { event: CalendarEventEntry; onUpdate(): void }) {
  const { meeting, row } = useCalendarEventCard(event)
  // An event without a meeting has no access to change, so its row gets no menu.
  return <CalendarEventRow {...row}>{meeting && <RowPrivacyMenu meeting={meeting} onUpdate={onUpdate} />}</CalendarEventRow>
}
