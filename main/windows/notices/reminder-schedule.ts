import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { TtlMap } from '../../core/ttl-map.ts'
import type { EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import type { UpcomingEvent } from '../../meetings/calendar/upcoming-events.ts'
import type { Recordings } from '../../recording/recordings.ts'
import { buildNotification } from './build-notification.ts'

const REMINDER_LEAD_MS = 118_000
/** A reminder makes sense, and stays on the screen, until so long after the start. */
const REMINDER_WINDOW_AFTER_START_MS = 5 * 60_000
const SCHEDULED_MEETING_MIN_VISIBLE_MS = 30_000
/** An event that moves by less keeps its timer. */
const SAME_TIME_MS = 1000
const REMEMBERED_EVENTS = { max: 500, ttl: 4 * 60 * 60_000 }

const log = logger.child({ service: 'MeetingPollerAdapter' })

/** Knows whether the user is in a call, and of which meeting. */
export interface ActiveCallProbe {
  isInCallFor: (event: EligibleEventSnapshot) => boolean
  /** The reminder of this meeting takes the place of the call's own notice. */
  yieldPromptTo: (meetingId: string) => void
}

export interface ReminderParts {
  notify: (notice: NotificationRecord) => void
  dismiss: (entityId: string, sourceId: string) => void
  recordings: Pick<Recordings, 'heard' | 'findLast'>
  activeCall: ActiveCallProbe
}

interface ScheduledReminder {
  event: UpcomingEvent
  fireAt: number
  timer: NodeJS.Timeout
}

/** Reminds of each meeting once, two minutes before it begins. */
export class ReminderSchedule {
  readonly #parts: ReminderParts
  readonly #scheduledReminders = new Map<string, ScheduledReminder>()
  readonly #notifiedEventIds = new TtlMap(REMEMBERED_EVENTS)
  readonly #staleSkippedEventIds = new TtlMap(REMEMBERED_EVENTS)
  /** The meetings of which a reminder was shown, with their ends. */
  readonly #activeMeetingEndTimes = new Map<string, number>()

  constructor(parts: ReminderParts) {
    this.#parts = parts
  }

  /** Takes these for the only meetings that are ahead: what was planned for others is dropped. */
  update(events: readonly UpcomingEvent[]): void {
    for (const event of events) if (!this.#notifiedEventIds.has(event.eventId)) this.#schedule(event)
    const isAhead = new Set(events.map(({ eventId }) => eventId))
    for (const eventId of this.#scheduledReminders.keys()) if (!isAhead.has(eventId)) this.#cancel(eventId)
  }

  cancelAll(): void {
    for (const eventId of this.#scheduledReminders.keys()) this.#cancel(eventId)
  }

  dismissEnded(): void {
    for (const [meetingId, endsAtMs] of this.#activeMeetingEndTimes) {
      if (endsAtMs > Date.now()) continue
      log.info('Meeting ended, dismissing notification for meetingId: %s', meetingId)
      this.#parts.dismiss(meetingId, 'meeting_poller')
      this.#activeMeetingEndTimes.delete(meetingId)
    }
  }

  #schedule(event: UpcomingEvent): void {
    const { eventId, startsAtMs } = event
    const fireAt = startsAtMs - REMINDER_LEAD_MS
    const delay = fireAt - Date.now()
    const known = this.#scheduledReminders.get(eventId)
    if (known && delay > 0 && Math.abs(known.fireAt - fireAt) < SAME_TIME_MS) {
      known.event = event
      return
    }
    this.#cancel(eventId)
    if (delay <= 0) this.#deliver(event)
    else this.#scheduledReminders.set(eventId, { event, fireAt, timer: setTimeout(() => this.#fire(eventId), delay) })
  }

  #cancel(eventId: string): void {
    clearTimeout(this.#scheduledReminders.get(eventId)?.timer)
    this.#scheduledReminders.delete(eventId)
  }

  #fire(eventId: string): void {
    const reminder = this.#scheduledReminders.get(eventId)
    this.#scheduledReminders.delete(eventId)
    if (reminder) this.#deliver(reminder.event)
  }

  #deliver(event: UpcomingEvent): void {
    const { eventId, meetingId, startsAtMs, endsAtMs, leftAtMs = -Infinity } = event
    const { recordings } = this.#parts
    const windowEndsAt = startsAtMs + REMINDER_WINDOW_AFTER_START_MS
    // The computer may have slept.
    if (Date.now() > windowEndsAt) return this.#skip(event)
    if (!preferencesService.getNotificationPreferences().scheduledMeetings) return
    // Whoever has left it was reminded before, if by an earlier run of the app. The backend may not know yet.
    const lastLeftAtMs = Math.max(leftAtMs, recordings.findLast(meetingId)?.leftAt ?? -Infinity)
    const isLeft = lastLeftAtMs >= startsAtMs - REMINDER_LEAD_MS
    if (isLeft || recordings.heard?.isOf(meetingId)) {
      this.#notifiedEventIds.set(eventId)
      const state = isLeft ? 'over' : 'active'
      log.info('Suppressed reminder for event: %s because recording is %s for meetingId: %s', eventId, state, meetingId)
      return
    }
    const isInCall = this.#parts.activeCall.isInCallFor(event)
    if (isInCall) this.#parts.activeCall.yieldPromptTo(meetingId)
    const scheduledReminderVisibleMs = Math.max(SCHEDULED_MEETING_MIN_VISIBLE_MS, windowEndsAt - Date.now())
    this.#parts.notify(buildNotification(isInCall ? withoutJoinLink(event) : event, scheduledReminderVisibleMs))
    this.#notifiedEventIds.set(eventId)
    if (endsAtMs !== undefined) this.#activeMeetingEndTimes.set(meetingId, endsAtMs)
    log.info('Notification sent for event: %s (meetingId: %s, inCall: %s)', eventId, meetingId, isInCall)
  }

  #skip({ eventId, meetingId, startsAtMs }: UpcomingEvent): void {
    if (this.#staleSkippedEventIds.has(eventId)) return
    this.#staleSkippedEventIds.set(eventId)
    const lateMs = Date.now() - (startsAtMs - REMINDER_LEAD_MS)
    log.warn('Skipped stale reminder for event: %s (meetingId: %s, lateMs: %d)', eventId, meetingId, lateMs)
  }
}

/** Who is there already must not be sent there again. */
function withoutJoinLink(event: UpcomingEvent): UpcomingEvent {
  return { ...event, meetingUrl: undefined }
}
