import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { getToken } from '../../core/session/stored-session.ts'
import type { DetectedMeetingApp, EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import type { DetectionUpdate } from '../../meetings/detection/detection-update.ts'
import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import type { Recording } from '../../recording/recording.ts'
import type { Recordings } from '../../recording/recordings.ts'
import type { NotificationAdapter } from './notification-manager.ts'
import { ACTIVE_MEETING_ENTITY_ID, createMeetingDetectionNotification } from './meeting-detected-notice.ts'
import { presentationFor, type MeetingPresentation } from './meeting-presentation.ts'
import { resolveMeetingPromptStrategy } from './meeting-prompt-strategy.ts'

/** An app can let go of the microphone for a moment, as when the user chooses another one. */
const EMPTY_POLLS_BEFORE_DISMISS = 2
const MEETING_LAUNCH_SUPPRESSION_MS = 2 * 60_000
/** Notes that were begun longer before a call are of something else. */
const LONGEST_WAY_TO_CALL_MS = 5 * 60_000
/** So long an offer waits at most to learn of which meeting it is, and so often it looks. */
const CALENDAR_LIMIT_MS = 2000
const CALENDAR_LOOK_MS = 100

const log = logger.child({ service: 'MeetingDetectionAdapter' })

export interface MeetingDetectionAdapterParts {
  notify: (notice: NotificationRecord) => void
  dismiss: (entityId: string, sourceId?: string) => void
  /** Whether the user wants to hear of meetings. */
  isEnabled: () => boolean
  hasMicrophone: () => Promise<boolean>
  recordings: Pick<Recordings, 'heard' | 'written'>
  /** Whether the calendar has still to answer for the first time. */
  isCalendarAwaited: () => boolean
  /** The last one is of a meeting that the user has just left. */
  findLikelyMeeting: (atMs: number, app: DetectedMeetingApp, otherThan?: string | null) => EligibleEventSnapshot | undefined
}

/** Offers to take notes when a meeting app or a browser begins to use the microphone: once for each call. */
export class MeetingDetectionAdapter implements NotificationAdapter {
  readonly sourceId = 'meeting_detection'
  readonly #parts: MeetingDetectionAdapterParts
  #runningSince: number | undefined
  #call: { app: DetectedMeetingApp; startedAt: number } | undefined
  #emptyPolls = 0
  /** The app has let go of the microphone because there is none any more. */
  #isUnplugged = false
  /** What was recorded when the last call ended, and still when this one began. Its meeting is over, whatever the calendar says. */
  #left: Recording | undefined
  #promptTimer: NodeJS.Timeout | undefined
  /** The user has just gone into a meeting from its reminder; a call that begins until then is that one. */
  #joiningUntil = 0
  #joinedMeetingId: string | undefined

  constructor(parts: MeetingDetectionAdapterParts) {
    this.#parts = parts
  }

  start(): void {
    if (this.isRunning()) return
    this.#runningSince = Date.now()
    meetingDetectionService.on('update', this.#noteUpdate)
    meetingDetectionService.start()
    log.info('Started active meeting detection')
  }

  stop(): void {
    if (!this.isRunning()) return
    this.#runningSince = undefined
    meetingDetectionService.off('update', this.#noteUpdate)
    meetingDetectionService.stop()
    this.#endCall()
    this.#joiningUntil = 0
    this.#joinedMeetingId = undefined
    log.info('Stopped active meeting detection')
  }

  isRunning(): boolean {
    return this.#runningSince !== undefined
  }

  /** Whether the call that goes on seems to be the one of this event. */
  isInCallFor({ meetingId }: EligibleEventSnapshot): boolean {
    return this.#call !== undefined && this.#findLikelyMeeting(this.#call.app, this.#call.startedAt)?.meetingId === meetingId
  }

  /** Makes way for the reminder of the meeting in whose call the user is. */
  yieldPromptTo(meetingId: string): void {
    if (!this.#call) return
    log.info('Yielding meeting-detected prompt to the reminder for meeting %s', meetingId)
    this.#withdrawPrompt()
  }

  /** The user goes into a meeting from its reminder, and needs no second notice when its call begins. */
  suppressNextPrompt(meetingId?: string): void {
    this.#withdrawPrompt()
    this.#joiningUntil = this.#call ? 0 : Date.now() + MEETING_LAUNCH_SUPPRESSION_MS
    this.#joinedMeetingId = meetingId
  }

  readonly #noteUpdate = ({ isApiSupported, processes: [holder] }: DetectionUpdate): void => {
    if (!isApiSupported) return
    if (!this.#parts.isEnabled()) {
      // What is recorded by now may be the call that is seen first after the notices are switched on again.
      this.#runningSince = Date.now()
      if (this.#call) this.#endCall()
      return
    }
    if (!holder && ++this.#emptyPolls === 1 && this.#call) detach(this.#seeWhyHolderLeft(), 'see whether the microphone was unplugged')
    if (this.#call && this.#hasLetGo && !this.#isHeldForRecording) this.#endCall(this.#recorded)
    if (!holder) return
    this.#emptyPolls = 0
    this.#isUnplugged = false
    if (!this.#call) this.#beginCall(presentationFor(holder.bundleId))
  }

  get #hasLetGo(): boolean {
    return this.#emptyPolls >= EMPTY_POLLS_BEFORE_DISMISS
  }

  /** A recording waits for whoever plugs the microphone in again, and ends when the call is over. Until then nobody needs an offer. */
  get #isHeldForRecording(): boolean {
    return this.#isUnplugged && this.#parts.recordings.heard !== undefined
  }

  async #seeWhyHolderLeft(): Promise<void> {
    const hasMicrophone = await this.#parts.hasMicrophone()
    // The call's app may have taken the microphone again meanwhile.
    this.#isUnplugged = !hasMicrophone && this.#emptyPolls > 0
  }

  #beginCall(presentation: MeetingPresentation): void {
    this.#call = { app: presentation.app, startedAt: Date.now() }
    if (this.#left !== this.#recorded) this.#left = undefined
    if (getToken() === undefined) return
    const isJoining = Date.now() <= this.#joiningUntil
    this.#joiningUntil = 0
    if (isJoining) {
      this.#joinedMeetingId = undefined
      log.info('Suppressed meeting prompt for a conferencing app opened by Kiroa')
      return
    }
    const { delayMs, detectedCompetitors } = resolveMeetingPromptStrategy()
    log.info('Scheduling meeting prompt in %dms (competitors=%s)', delayMs, detectedCompetitors.join(','))
    if (delayMs === 0) this.#promptOnceNamed(presentation)
    else this.#promptTimer = setTimeout(() => this.#promptOnceNamed(presentation), delayMs)
  }

  /** Who starts the app in mid-call wants notes in the call's own meeting. */
  #promptOnceNamed(presentation: MeetingPresentation): void {
    const isLate = Date.now() - this.#call!.startedAt >= CALENDAR_LIMIT_MS
    if (isLate || !this.#parts.isCalendarAwaited()) this.#prompt(presentation)
    else this.#promptTimer = setTimeout(() => this.#promptOnceNamed(presentation), CALENDAR_LOOK_MS)
  }

  #prompt(presentation: MeetingPresentation): void {
    // The user may have signed out since the call began.
    if (getToken() === undefined) return
    const likelyMeeting = this.#findLikelyMeeting(presentation.app, Date.now())
    if (likelyMeeting && likelyMeeting.meetingId === this.#joinedMeetingId) {
      this.#joinedMeetingId = undefined
      log.info('Suppressed meeting prompt for meeting %s joined from its reminder', likelyMeeting.meetingId)
      return
    }
    if (likelyMeeting) {
      log.info('Matched detected meeting to calendar event: %s', likelyMeeting.eventId)
      this.#parts.dismiss(likelyMeeting.meetingId, 'meeting_poller')
    }
    if (this.#isRecorded(likelyMeeting)) return log.info('Suppressed meeting prompt for the call of the running recording')
    this.#parts.notify(createMeetingDetectionNotification(presentation, { likelyMeeting }))
  }

  /** Whether what is being recorded is the call that has just been seen. */
  #isRecorded(likelyMeeting: EligibleEventSnapshot | undefined): boolean {
    const { heard } = this.#parts.recordings
    if (!heard || heard === this.#left) return false
    // Its user may have signed in again in mid-call, which nobody followed until then.
    const isFromBefore = heard.pressedAt < this.#runningSince!
    const isOnTheWay = Date.now() - heard.pressedAt < LONGEST_WAY_TO_CALL_MS
    return isFromBefore || isOnTheWay || (likelyMeeting !== undefined && heard.isOf(likelyMeeting.meetingId))
  }

  #findLikelyMeeting(app: DetectedMeetingApp, atMs: number): EligibleEventSnapshot | undefined {
    return this.#parts.findLikelyMeeting(atMs, app, this.#left?.facts.meetingId)
  }

  /** A recording that only awaits its last words counts when nothing else is heard. */
  get #recorded(): Recording | undefined {
    const { heard, written } = this.#parts.recordings
    return heard ?? written
  }

  /** Nobody follows the call any more. Only if it is over, what is recorded has been left. */
  #endCall(left?: Recording): void {
    this.#call = undefined
    this.#left = left
    this.#emptyPolls = 0
    this.#withdrawPrompt()
  }

  #withdrawPrompt(): void {
    clearTimeout(this.#promptTimer)
    this.#parts.dismiss(ACTIVE_MEETING_ENTITY_ID)
  }
}
