import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import { getToken } from '../../core/session/stored-session.ts'
import { type Call, SHORTEST_CALL_MS } from '../../meetings/call/call.ts'
import type { Calls } from '../../meetings/call/calls.ts'
import type { DetectedMeetingApp, EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import type { Recording } from '../../recording/recording.ts'
import type { Recordings } from '../../recording/recordings.ts'
import type { NotificationAdapter } from './notification-manager.ts'
import { ACTIVE_MEETING_ENTITY_ID, createMeetingDetectionNotification } from './meeting-detected-notice.ts'
import { presentationFor } from './meeting-presentation.ts'
import { resolveMeetingPromptStrategy } from './meeting-prompt-strategy.ts'

const MEETING_LAUNCH_SUPPRESSION_MS = 2 * 60_000
/** So long an offer waits at most to learn of which meeting it is, and so often it looks. */
const CALENDAR_LIMIT_MS = 2000
const CALENDAR_LOOK_MS = 100

const log = logger.child({ service: 'MeetingDetectionAdapter' })

export interface MeetingDetectionAdapterParts {
  notify: (notice: NotificationRecord) => void
  dismiss: (entityId: string, sourceId?: string) => void
  /** Whether the user wants to hear of meetings. */
  isEnabled: () => boolean
  calls: Calls
  recordings: Pick<Recordings, 'heard' | 'left'>
  /** The app in which each meeting was recorded last. */
  recordedIn?: { get: (meetingId: string) => string | undefined; set: (meetingId: string, app: string) => unknown }
  /** Whether the calendar has still to answer. */
  isCalendarAwaited: () => boolean
  /** The last one is of a meeting that is over, whatever the calendar says. */
  findLikelyMeeting: (atMs: number, app: DetectedMeetingApp, otherThan?: string | null) => EligibleEventSnapshot | undefined
}

/** Offers to take notes when a meeting app or a browser begins to use the microphone: once for each call. */
export class MeetingDetectionAdapter implements NotificationAdapter {
  readonly sourceId = 'meeting_detection'
  readonly #parts: MeetingDetectionAdapterParts & Required<Pick<MeetingDetectionAdapterParts, 'recordedIn'>>
  #stopFollowingCalls: (() => void) | undefined
  #call: Call | undefined
  /** The calls of which the user has heard, or did not want to. */
  #known = new WeakSet<Call>()
  /** The recordings to which calls seemed to belong, so that nothing was offered. */
  readonly #recordedBy = new WeakMap<Call, Recording>()
  #promptTimer: NodeJS.Timeout | undefined
  /** The user has just gone into a meeting from its reminder; a call that begins until then is that one. */
  #joiningUntil = 0
  #joinedMeetingId: string | undefined

  constructor(parts: MeetingDetectionAdapterParts) {
    this.#parts = { recordedIn: new Map(), ...parts }
  }

  start(): void {
    if (this.isRunning()) return
    this.#stopFollowingCalls = this.#parts.calls.follow(() => this.#look(), { isLast: true })
    log.info('Started active meeting detection')
  }

  stop(): void {
    if (!this.#stopFollowingCalls) return
    this.#stopFollowingCalls()
    this.#stopFollowingCalls = undefined
    this.#forgetCalls()
    this.#joiningUntil = 0
    this.#joinedMeetingId = undefined
    log.info('Stopped active meeting detection')
  }

  isRunning(): boolean {
    return this.#stopFollowingCalls !== undefined
  }

  /** Whether the call that goes on seems to be the one of this event. */
  isInCallFor({ meetingId }: EligibleEventSnapshot): boolean {
    return this.#call !== undefined && this.#findLikelyMeeting(this.#call, this.#call.since)?.meetingId === meetingId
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

  #look(): void {
    if (!this.#parts.isEnabled()) return this.#forgetCalls()
    const call = this.#parts.calls.current
    const recordedId = this.#parts.recordings.heard?.facts.meetingId
    if (call?.isRecorded && recordedId) this.#parts.recordedIn.set(recordedId, call.app)
    if (call !== this.#call) {
      if (this.#call) this.#withdrawPrompt()
      this.#call = call
    }
    if (!call) return
    if (!this.#known.has(call)) {
      this.#known.add(call)
      return this.#beginCall(call)
    }
    // The recording may have ended by itself, while this call goes on.
    const end = this.#recordedBy.get(call)?.end
    if (end && end !== 'stop' && !call.isAway && call.hasLasted(SHORTEST_CALL_MS)) this.#prompt(call)
  }

  #beginCall(call: Call): void {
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
    if (delayMs === 0) this.#promptOnceNamed(call)
    else this.#promptTimer = setTimeout(() => this.#promptOnceNamed(call), delayMs)
  }

  /** Who starts the app in mid-call wants notes in the call's own meeting. */
  #promptOnceNamed(call: Call, seenAt = Date.now()): void {
    const isLate = Date.now() - seenAt >= CALENDAR_LIMIT_MS
    if (isLate || !this.#parts.isCalendarAwaited()) this.#prompt(call)
    else this.#promptTimer = setTimeout(() => this.#promptOnceNamed(call, seenAt), CALENDAR_LOOK_MS)
  }

  #prompt(call: Call): void {
    this.#recordedBy.delete(call)
    // The user may have signed out since the call began.
    if (getToken() === undefined) return
    const likelyMeeting = this.#findLikelyMeeting(call, Date.now())
    if (likelyMeeting && likelyMeeting.meetingId === this.#joinedMeetingId) {
      this.#joinedMeetingId = undefined
      log.info('Suppressed meeting prompt for meeting %s joined from its reminder', likelyMeeting.meetingId)
      return
    }
    const { heard } = this.#parts.recordings
    const isRecorded = heard !== undefined && this.#isCallOf(heard, call, likelyMeeting)
    if (likelyMeeting && (!isRecorded || heard.isOf(likelyMeeting.meetingId))) {
      log.info('Matched detected meeting to calendar event: %s', likelyMeeting.eventId)
      this.#parts.dismiss(likelyMeeting.meetingId, 'meeting_poller')
    }
    if (isRecorded) {
      this.#recordedBy.set(call, heard)
      return log.info('Suppressed meeting prompt for the call of the running recording')
    }
    this.#parts.notify(createMeetingDetectionNotification(presentationFor(call.app), { likelyMeeting }))
  }

  /** Whether what is being recorded is the call that has just been seen. */
  #isCallOf(heard: Recording, call: Call, likelyMeeting: EligibleEventSnapshot | undefined): boolean {
    // Its user may have signed in again in mid-call.
    if (call.isRecorded && call.hasLasted(SHORTEST_CALL_MS)) return true
    if (likelyMeeting && heard.isOf(likelyMeeting.meetingId)) return true
    // A new note may be of anything. The calendar can know better, unless the user has picked a meeting there.
    return heard.call?.isSurelyIn(call) === true && (!likelyMeeting || heard.facts.mode === 'calendar_event')
  }

  #findLikelyMeeting({ app }: Call, atMs: number): EligibleEventSnapshot | undefined {
    const find = (otherThan?: string) => this.#parts.findLikelyMeeting(atMs, presentationFor(app).app, otherThan)
    const likeliest = find(undefined)
    if (!likeliest || !this.#wasLeft(likeliest)) return likeliest
    const next = find(likeliest.meetingId)
    if (next && !this.#wasLeft(next)) return next
    return [likeliest, next].find((meeting) => meeting && !this.#wasElsewhere(meeting, app))
  }

  /** Whether this meeting was recorded before. Another one that is on comes first then. */
  #wasLeft({ meetingId }: EligibleEventSnapshot): boolean {
    const { recordings, recordedIn } = this.#parts
    if (recordings.heard?.isOf(meetingId)) return false
    return recordedIn.get(meetingId) !== undefined || recordings.left?.isOf(meetingId) === true
  }

  /** Whether this meeting was recorded and left in another app, so that a call in this one is somebody else's. */
  #wasElsewhere({ meetingId }: EligibleEventSnapshot, app: string): boolean {
    const { recordings, recordedIn } = this.#parts
    if (recordings.heard?.isOf(meetingId)) return false
    const lastApp = recordedIn.get(meetingId)
    return lastApp ? lastApp !== app : recordings.left?.isOf(meetingId) === true
  }

  #forgetCalls(): void {
    if (this.#call) this.#withdrawPrompt()
    this.#call = undefined
    this.#known = new WeakSet()
  }

  #withdrawPrompt(): void {
    clearTimeout(this.#promptTimer)
    this.#parts.dismiss(ACTIVE_MEETING_ENTITY_ID)
  }
}
