import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { getSession } from '../../core/session/stored-session.ts'
import { CalendarEventsApiError } from '../../meetings/calendar/calendar-events-api.ts'
import { selectLikelyMeeting, type DetectedMeetingApp, type EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import { fetchUpcomingEvents } from '../../meetings/calendar/upcoming-events.ts'
import type { NotificationAdapter } from './notification-manager.ts'
import { ReminderSchedule, type ReminderParts } from './reminder-schedule.ts'

const POLL_INTERVAL_MS = 60_000
/** Older answers of the calendar don't tell to which meeting a call belongs. */
const CACHE_FRESHNESS_MS = 2 * POLL_INTERVAL_MS

const log = logger.child({ service: 'MeetingPollerAdapter' })

export interface MeetingPollerAdapterParts extends ReminderParts {
  /** The backend doesn't know the user any more. The poller goes on until the user is signed out. */
  onAuthenticationFailure: () => void
}

/** What is known between a start and the next stop. */
interface PollerRun {
  timer: NodeJS.Timeout
  reminders: ReminderSchedule
  /** Nobody waits for a calendar that can't be reached. */
  isAsking?: boolean
  calendar?: CalendarAnswer | undefined
}

interface CalendarAnswer {
  lastEligibleEvents: EligibleEventSnapshot[]
  lastSuccessfulFetchAt: number
}

/** Follows the user's calendar: reminds of its meetings, and knows to which of them a call belongs. */
export class MeetingPollerAdapter implements NotificationAdapter {
  readonly sourceId = 'meeting_poller'
  readonly #parts: MeetingPollerAdapterParts
  #run: PollerRun | undefined

  constructor(parts: MeetingPollerAdapterParts) {
    this.#parts = parts
  }

  start(): void {
    if (this.#run) return
    const poll = () => detach(this.#poll(run), 'follow the calendar')
    const run: PollerRun = { timer: setInterval(poll, POLL_INTERVAL_MS), reminders: new ReminderSchedule(this.#parts) }
    this.#run = run
    poll()
    log.info('Started meeting poller')
  }

  stop(): void {
    if (!this.#run) return
    clearInterval(this.#run.timer)
    this.#run.reminders.cancelAll()
    this.#run = undefined
    log.info('Stopped meeting poller')
  }

  isRunning(): boolean {
    return this.#run !== undefined
  }

  /** Whether the calendar has still to answer. If its last answer is too old, as after a sleep of the computer, it is asked anew. */
  isAwaited(): boolean {
    const run = this.#run
    if (run?.calendar && !isFresh(run.calendar)) {
      run.calendar = undefined
      detach(this.#poll(run), 'follow the calendar')
    }
    return run?.isAsking === true && !run.calendar
  }

  /** The calendar's meeting to which a call of this app most likely belongs. */
  findLikelyMeeting(atMs: number, app: DetectedMeetingApp, otherThan?: string | null): EligibleEventSnapshot | undefined {
    const calendar = this.#run?.calendar
    if (!calendar || !isFresh(calendar)) return undefined
    const events = calendar.lastEligibleEvents.filter(({ meetingId }) => meetingId !== otherThan)
    return selectLikelyMeeting(events, atMs, app)
  }

  async #poll(run: PollerRun): Promise<void> {
    const { scheduledMeetings, meetingDetection } = preferencesService.getNotificationPreferences()
    if (!scheduledMeetings) run.reminders.cancelAll()
    if (!scheduledMeetings && !meetingDetection) return
    run.reminders.dismissEnded()
    const session = getSession()
    if (!session) return log.debug('No auth session, skipping poll')
    run.isAsking = true
    try {
      const events = await fetchUpcomingEvents(session.userId)
      // The user may have signed out meanwhile, and another one in.
      if (this.#run !== run) return
      log.info('Polled upcoming events: %d found', events.length)
      run.calendar = { lastEligibleEvents: events, lastSuccessfulFetchAt: Date.now() }
      if (scheduledMeetings) run.reminders.update(events)
    } catch (error) {
      if (this.#run === run) this.#noteFailure(error)
    } finally {
      run.isAsking = false
    }
  }

  #noteFailure(error: unknown): void {
    if (!(error instanceof CalendarEventsApiError) || error.status !== 401) {
      log.error('Failed to poll for upcoming meetings:', error)
      return
    }
    log.warn('Expiring session after meeting poller authentication failure')
    this.#parts.onAuthenticationFailure()
  }
}

function isFresh({ lastSuccessfulFetchAt }: CalendarAnswer): boolean {
  return Date.now() - lastSuccessfulFetchAt <= CACHE_FRESHNESS_MS
}
