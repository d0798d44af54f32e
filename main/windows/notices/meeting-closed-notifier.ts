/*
 * Holds back the notice of a recording that stopped by itself until its delay is over, then
 * decides whether it is still worth showing. Requests come from the page, checked against a
 * schema, or from direct calls to the notifier. One timer is kept for each meeting, and whether a
 * recording runs and what the user prefers are both looked up when it fires. The id of the last
 * notice is remembered so that it can be dismissed when the next recording begins.
 */
import * as z from 'zod'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { RECORDING_AUTO_STOP_REASONS, type RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { logger } from '../../core/log/logger.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { SILENCE_TIMEOUT_MS } from '../../recording/meeting-end-monitor.ts'
import { recordingService } from '../../recording/recording-service.ts'
import type { Recordings } from '../../recording/recordings.ts'
import { notificationManager } from './notification-manager.ts'
import { viewMeetingAction } from './view-meeting-action.ts'

const MEETING_CLOSED_AUTO_DISMISS_MS = 15_000
const MAX_DELAY_MS = 10 * 60_000

/**
 * The Record type makes the compiler ask for a title whenever a reason is added; the bodies below
 * are partial and fall back to the default.
 */
const TITLE_BY_REASON: Record<RecordingAutoStopReason, string> = {
  meeting_closed: 'You left the meeting',
  silence: `No audio for ${SILENCE_TIMEOUT_MS / 60_000} minutes`,
  calendar_end: 'Your meeting has ended',
  max_duration: 'Recording limit reached',
  session_expired: 'Recording stopped while offline'
}
const DEFAULT_BODY = 'Recording stopped. Summary coming shortly.'
const UNWRITTEN_BODY = 'Recording stopped. What was said is kept until it can be written down.'
const BODY_BY_REASON: Partial<Record<RecordingAutoStopReason, string>> = {
  session_expired: 'This device was asleep or offline, so the recording ended. Resume to keep recording.'
}
/** The user may have chosen not to hear of these. */
const SILENCEABLE_REASONS: readonly RecordingAutoStopReason[] = ['meeting_closed', 'silence', 'calendar_end']

const log = logger.child({ service: 'MeetingClosedNotifier' })

/**
 * The upper limit on the delay keeps a request from the page from leaving a timer pending for
 * longer than ten minutes. An empty title is accepted, an empty id is not, since the id is the key
 * of the timer.
 */
const scheduleSchema = z.object({
  meetingId: z.string().min(1).max(200),
  meetingTitle: z.string().max(500),
  delayMs: z.int().min(0).max(MAX_DELAY_MS),
  reason: z.enum(RECORDING_AUTO_STOP_REASONS).default('meeting_closed')
})

/**
 * The schema does not know the extra field and z.object drops unknown keys, so a request from the
 * page cannot set it; a direct caller of schedule can.
 */
interface ClosedMeeting extends z.infer<typeof scheduleSchema> {
  /** Nothing of what was said has been written down yet, so its summary has to wait. */
  isUnwritten?: boolean
}

export interface MeetingClosedNotifierParts {
  notify: (notice: NotificationRecord) => void
  dismissById: (notificationId: string) => void
  recordings: Pick<Recordings, 'heard'>
}

/** Tells some time after a recording has stopped by itself why it did. Beside the next recording it would seem to speak of that one. */
export class MeetingClosedNotifierImpl {
  readonly #parts: MeetingClosedNotifierParts
  /**
   * Holds only notices still to come, by meeting id: an entry goes when its timer fires or is
   * cancelled.
   */
  readonly #timers = new Map<string, NodeJS.Timeout>()
  #lastNoticeId: string | undefined

  constructor(parts: MeetingClosedNotifierParts) {
    this.#parts = parts
  }

  /** Takes the place of an earlier notice of the meeting that is still to come. */
  schedule(meeting: ClosedMeeting): void {
    const { meetingId, delayMs } = meeting
    // Without this the older timer would keep running with no entry in the map to cancel it by,
    // and the meeting would be told of twice.
    this.cancel(meetingId)
    this.#timers.set(
      meetingId,
      setTimeout(() => this.#fire(meeting), delayMs)
    )
    log.info('Scheduled meeting-closed notification for %s in %dms', meetingId, delayMs)
  }

  cancel(meetingId: string): void {
    // clearTimeout ignores undefined, so a meeting with nothing pending can be cancelled too.
    clearTimeout(this.#timers.get(meetingId))
    this.#timers.delete(meetingId)
  }

  /** The next recording has begun. */
  takeBack(): void {
    // This dismisses a notice already handed over. Timers still pending are left alone, as they
    // check for a running recording when they fire.
    if (this.#lastNoticeId) this.#parts.dismissById(this.#lastNoticeId)
    this.#lastNoticeId = undefined
  }

  cleanup(): void {
    // Deleting the current key while iterating over a Map is well defined in JavaScript, so no
    // copy of the keys is needed.
    for (const meetingId of this.#timers.keys()) this.cancel(meetingId)
  }

  #fire(meeting: ClosedMeeting): void {
    this.#timers.delete(meeting.meetingId)
    // The notice is dropped, not postponed, while something is being recorded.
    if (this.#parts.recordings.heard) return
    // The preference is read now and not when scheduling, so a change made during the delay still
    // counts. The recording limit and an expired session are told regardless.
    if (SILENCEABLE_REASONS.includes(meeting.reason) && !preferencesService.getNotificationPreferences().autoStopNotification) {
      log.info('Auto-stop notification disabled; skipping notice for %s', meeting.meetingId)
      return
    }
    const notice = meetingClosedNotice(meeting)
    this.#lastNoticeId = notice.id
    // This runs in a timer callback, where an error thrown by notify would have no caller to catch
    // it.
    try {
      this.#parts.notify(notice)
    } catch (error) {
      log.error('Failed to surface meeting-closed notification: %s', error)
    }
  }
}

export const meetingClosedNotifier = new MeetingClosedNotifierImpl({
  notify: (notice) => notificationManager.notify(notice),
  dismissById: (notificationId) => notificationManager.dismissById(notificationId),
  recordings: recordingService.recordings
})

/** Lets the page ask for such a notice. */
export function registerNotificationHandlers(): void {
  answerMainWindow(IPC_CHANNELS.NOTIFICATION_SCHEDULE_MEETING_CLOSED, (request) => {
    const { data, error } = scheduleSchema.safeParse(request)
    if (data) {
      meetingClosedNotifier.schedule(data)
      return { success: true }
    }
    // Only the first problem is reported back, even if several fields are wrong.
    const message = error.issues[0]?.message ?? 'Invalid input'
    log.warn('Invalid schedule-meeting-closed payload: %s', message)
    return { success: false, error: message }
  })
  log.info('Notification IPC handlers registered')
}

/**
 * That the words are still unwritten outweighs the reason when the body is chosen, because the
 * other texts may promise a summary soon. The title keeps to the reason.
 */
function meetingClosedNotice({ meetingId, meetingTitle, reason, isUnwritten }: ClosedMeeting): NotificationRecord {
  const createdAt = Date.now()
  // The time in the id keeps a later notice of the same meeting from being taken for a duplicate
  // of this one.
  const id = `meeting-closed-${meetingId}-${createdAt}`
  return {
    id,
    createdAt,
    category: 'recording',
    priority: 1,
    autoDismissMs: MEETING_CLOSED_AUTO_DISMISS_MS,
    dedupKey: id,
    title: TITLE_BY_REASON[reason],
    body: isUnwritten ? UNWRITTEN_BODY : (BODY_BY_REASON[reason] ?? DEFAULT_BODY),
    entityType: 'meeting',
    entityId: meetingId,
    source: 'recording_events',
    analyticsKind: 'meeting_close',
    actions: [viewMeetingAction({ meetingId, meetingTitle, variant: 'meeting_closed' })]
  }
}
