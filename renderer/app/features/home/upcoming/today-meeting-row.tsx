/*
 * Shows one event of today and decides what stands at its end: the start button, the privacy menu,
 * or nothing while the event has no meeting. The relative time drives both the running mark and
 * the start window, and `useStartButton` gathers the button's props from the recording, network
 * and bot hooks.
 */
import type { CalendarEvent, CalendarEventEntry, Meeting } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useOnlineStatus } from '../../../base/network/use-online-status.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { resolveUpcomingBannerState } from '../../meeting-records/upcoming-banner-state.ts'
import { useRecordingObstacle } from '../../recording/starting/use-recording-obstacle.ts'
import { useStartCalendarEventRecording } from '../../recording/starting/use-start-calendar-event-recording.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useCaptureState } from '../../recording/state/use-capture-state.ts'
import { RowPrivacyMenu } from '../lists/row-privacy-menu.tsx'
import { CalendarEventRow } from './calendar-event-row.tsx'
import { isEventHappeningNow } from './display-items.ts'
import { hasConferencingLink } from './event-conferencing.ts'
import { StartMeetingNowButton } from './start-meeting-now-button.tsx'
import { useCalendarEventCard } from './use-calendar-event-card.ts'
import { useBotRecordingEnabled, useRequestMeetingBot } from './use-request-meeting-bot.ts'

/** An event of today. From shortly before its start, its recording can be started here. */
export function TodayMeetingRow({ event, onUpdate }: { event: CalendarEventEntry; onUpdate(): void }) {
  const { meeting, row } = useCalendarEventCard(event)
  const nowMs = useRelativeTime()
  const { kind } = resolveUpcomingBannerState({ nowMs, startsAtIso: event.data.starts_at, endsAtIso: event.data.ends_at })
  const { isRecording, isStarting } = useCaptureState(meeting?.data.id ?? null)
  // An all-day event never gets the button, nor does a meeting that is being recorded or started.
  // Those rows show the privacy menu instead.
  const canStartNow = !event.data.is_all_day_event && !isRecording && !isStarting && (kind === 'live' || kind === 'upcoming-imminent')
  const start = useStartButton(event.data, meeting?.data)

  // While the recording starts, the row looks as if it were opening and takes no click, since the
  // start itself leads to the meeting.
  return (
    <CalendarEventRow
      {...row}
      isHappeningNow={isEventHappeningNow(event.data, nowMs)}
      isOpeningMeeting={row.isOpeningMeeting || start.isStarting}
      onActivate={start.isStarting ? undefined : row.onActivate}
    >
      {meeting && (canStartNow ? <StartMeetingNowButton {...start} /> : <RowPrivacyMenu meeting={meeting} onUpdate={onUpdate} />)}
    </CalendarEventRow>
  )
}

/**
 * Its result is spread into `StartMeetingNowButton`, so the names here must match that component's
 * props.
 */
function useStartButton(event: CalendarEvent, meeting: Meeting | undefined) {
  const isOnline = useOnlineStatus()
  const disabledReason = useRecordingObstacle()
  const { startRecordingAndNavigate } = useStartCalendarEventRecording()
  // A start that waits for its connection doesn't count: it can do so for hours, and its meeting can be opened.
  const isStarting = useActiveRecordingStore((active) => active.status === 'starting' && active.meetingId === meeting?.id)
  const { requestBot, isRequesting } = useRequestMeetingBot()
  // The flag hook has to stay first in this chain. Behind `meeting &&` it would run in some
  // renders and not in others, which React forbids. A link on either the meeting or the event is
  // enough to offer the bot.
  const offersBot = useBotRecordingEnabled() && meeting && (Boolean(meeting.meeting_url) || hasConferencingLink(event))

  return {
    onStart() {
      if (meeting) detach(startRecordingAndNavigate(meeting.id, event.title, 'upcoming_list'), 'start the recording')
    },
    isStarting,
    disabledReason,
    onRecordWithBot: offersBot ? () => requestBot({ meetingId: meeting.id, source: 'start_now', startsAt: event.starts_at }) : undefined,
    isRequestingBot: isRequesting,
    botDisabled: !isOnline
  }
}
