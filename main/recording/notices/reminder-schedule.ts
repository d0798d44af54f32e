import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import type { RecordingState } from '#shared/recording/recording-state.ts'
import { logger } from '../../core/log/logger.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { TtlMap } from '../../core/ttl-map.ts'
import type { EligibleEventSnapshot } from '../calendar/likely-meeting.ts'
import type { UpcomingEvent } from '../calendar/upcoming-events.ts'
import { scheduledMeetingNotice } from './scheduled-meeting-notice.ts'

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
  recordingState: () => Pick<RecordingState, 'isRecording' | 'currentMeetingId'>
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
  readonly #scheduled = new Map<string, ScheduledReminder>()
  readonly #remindedOf = new TtlMap(REMEMBERED_EVENTS)
  readonly #skipped = new TtlMap(REMEMBERED_EVENTS)
  /** The meetings of which a reminder was shown, with their ends. */
  readonly #meetingEnds = new Map<string, number>()

  constructor(parts: ReminderParts) {
    this.#parts = parts
  }

  /** Takes these for the only meetings that are ahead: what was planned for others is dropped. */
  update(events: readonly UpcomingEvent[]): void {
    for (const event of events) if (!this.#remindedOf.has(event.eventId)) this.#schedule(event)
    const isAhead = new Set(events.map(({ eventId }) => eventId))
    for (const eventId of this.#scheduled.keys()) if (!isAhead.has(eventId)) this.#cancel(eventId)
  }

  cancelAll(): void {
    for (const eventId of this.#scheduled.keys()) this.#cancel(eventId)
  }

  dismissEnded(): void {
    for (const [meetingId, endsAtMs] of this.#meetingEnds) {
      if (endsAtMs > Date.now()) continue
      log.info('Meeting ended, dismissing notification for meetingId: %s', meetingId)
      this.#parts.dismiss(meetingId, 'meeting_poller')
      this.#meetingEnds.delete(meetingId)
    }
  }

  #schedule(event: UpcomingEvent): void {
    const { eventId, startsAtMs } = event
    const fireAt = startsAtMs - REMINDER_LEAD_MS
    const delay = fireAt - Date.now()
    const known = this.#scheduled.get(eventId)
    if (known && delay > 0 && Math.abs(known.fireAt - fireAt) < SAME_TIME_MS) {
      known.event = event
      return
    }
    this.#cancel(eventId)
    if (delay <= 0) this.#deliver(event)
    else this.#scheduled.set(eventId, { event, fireAt, timer: setTimeout(() => this.#fire(eventId), delay) })
  }

  #cancel(eventId: string): void {
    clearTimeout(this.#scheduled.get(eventId)?.timer)
    this.#scheduled.delete(eventId)
  }

  #fire(eventId: string): void {
    const reminder = this.#scheduled.get(eventId)
    this.#scheduled.delete(eventId)
    if (reminder) this.#deliver(reminder.event)
  }

  #deliver(event: UpcomingEvent): void {
    const { eventId, meetingId, startsAtMs, endsAtMs } = event
    const windowEndsAt = startsAtMs + REMINDER_WINDOW_AFTER_START_MS
    // The computer may have slept.
    if (Date.now() > windowEndsAt) return this.#skip(event)
    if (!preferencesService.getNotificationPreferences().scheduledMeetings) return
    const { isRecording, currentMeetingId } = this.#parts.recordingState()
    if (isRecording && currentMeetingId === meetingId) {
      this.#remindedOf.set(eventId)
      log.info('Suppressed reminder for event: %s because recording is active for meetingId: %s', eventId, meetingId)
      return
    }
    const isInCall = this.#parts.activeCall.isInCallFor(event)
    if (isInCall) this.#parts.activeCall.yieldPromptTo(meetingId)
    const visibleMs = Math.max(SCHEDULED_MEETING_MIN_VISIBLE_MS, windowEndsAt - Date.now())
    // Who is there already must not be sent there again.
    this.#parts.notify(scheduledMeetingNotice(isInCall ? { ...event, meetingUrl: undefined } : event, visibleMs))
    this.#remindedOf.set(eventId)
    if (endsAtMs !== undefined) this.#meetingEnds.set(meetingId, endsAtMs)
    log.info('Notification sent for event: %s (meetingId: %s, inCall: %s)', eventId, meetingId, isInCall)
  }

  #skip({ eventId, meetingId, startsAtMs }: UpcomingEvent): void {
    if (this.#skipped.has(eventId)) return
    this.#skipped.set(eventId)
    const lateMs = Date.now() - (startsAtMs - REMINDER_LEAD_MS)
    log.warn('Skipped stale reminder for event: %s (meetingId: %s, lateMs: %d)', eventId, meetingId, lateMs)
  }
}
