import type { ActiveLocalSession, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { hasBotCaptureStatus, isBotMeeting } from '../../meeting-records/bot-meeting.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { resolveUpcomingBannerState } from '../../meeting-records/upcoming-banner-state.ts'
import type { ActiveRecording } from '../../recording/state/active-recording-store.ts'
import { resolveRecordingCaptureSource } from './capture-source.ts'

/** What the recording widget shows for the meeting of the open page. */
export type RecordingWidgetState =
  | { kind: 'hidden' }
  | {
      kind: 'upcoming'
      meetingId: string
      title: string
      startsAtIso: string
      endsAtIso: string | null
      timeLabel: string
      timing: 'far' | 'imminent' | 'in-progress'
    }
  | {
      kind: 'live'
      meetingId: string
      title: string
      startedAt: number
      isStarting: boolean
      startingAction: ActiveRecording['startingAction']
    }
  | { kind: 'suspended'; meetingId: string; title: string }
  | { kind: 'past-unfinalized'; meetingId: string; title: string }
  | { kind: 'past-finalized'; meetingId: string; title: string; isBotMeeting: boolean }

export type WidgetStateOf<Kind extends RecordingWidgetState['kind']> = Extract<RecordingWidgetState, { kind: Kind }>

export interface WidgetStateInputs {
  routeMeetingId: string | null
  /** Absent until it has loaded. */
  routeMeeting: MeetingEntry | undefined
  nowMs: number
  activeRecording: ActiveRecording
  /** The meeting whose capture ended last in this window. */
  pausedMeetingId: string | null
  /** The user has recorded the open page's meeting on this computer. */
  wasRecordedHere: boolean
  activeLocalSession: ActiveLocalSession | null | undefined
  currentUserId: string
}

const HIDDEN = { kind: 'hidden' } as const
const TIMINGS = { 'upcoming-far': 'far', 'upcoming-imminent': 'imminent', live: 'in-progress' } as const

export function resolveWidgetState(inputs: WidgetStateInputs): RecordingWidgetState {
  const { routeMeetingId: meetingId, routeMeeting, nowMs, activeRecording: active } = inputs
  if (!meetingId) return HIDDEN
  if (active.status !== 'none' && active.meetingId === meetingId) {
    return {
      kind: 'live',
      meetingId,
      title: titleOrFallback(routeMeeting?.data.title ?? active.title),
      startedAt: active.startedAt ?? nowMs,
      isStarting: active.status === 'starting',
      startingAction: active.startingAction
    }
  }
  if (!routeMeeting) return HIDDEN

  const { meeting_status: status, is_recorded: isRecorded, is_no_show: isNoShow, starts_at, ends_at } = routeMeeting.data
  const meeting = { meetingId, title: titleOrFallback(routeMeeting.data.title) }
  if (isResumable(routeMeeting, inputs)) return { kind: 'suspended', ...meeting }
  if (status === 'analyzing') return { kind: 'past-unfinalized', ...meeting }
  if (status === 'canceled' || isNoShow || (status === 'manual_ended' && !isRecorded)) return HIDDEN
  if (status === 'completed') return { kind: 'past-finalized', ...meeting, isBotMeeting: isBotMeeting(routeMeeting) }

  const schedule = { startsAtIso: starts_at ?? '', endsAtIso: ends_at ?? null }
  const banner = resolveUpcomingBannerState({ nowMs, ...schedule })
  if (banner.kind !== 'hidden' && !(banner.kind === 'live' && isRecorded)) {
    return { kind: 'upcoming', ...meeting, ...schedule, timeLabel: banner.timeLabel, timing: TIMINGS[banner.kind] }
  }
  return isRecorded ? { kind: 'past-unfinalized', ...meeting } : HIDDEN
}

/** The user can go on with a recording of their own at any time, and take over from the bot until the meeting's end. */
function isResumable(record: MeetingEntry, inputs: WidgetStateInputs): boolean {
  const { routeMeetingId, pausedMeetingId, wasRecordedHere, activeLocalSession, currentUserId, nowMs } = inputs
  const { is_recorded, has_transcript, ends_at } = record.data
  const isPaused = pausedMeetingId === routeMeetingId
  const source = resolveRecordingCaptureSource(record, activeLocalSession, isPaused, wasRecordedHere, currentUserId)
  if (source === 'local-owned') return Boolean(is_recorded || has_transcript || isPaused || activeLocalSession)
  return source === 'meeting-bot' && hasBotCaptureStatus(record.data) && nowMs < Date.parse(ends_at ?? '')
}
