import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { isLocalRecording } from './meeting-source.ts'

/** In these states the notetaker bot captures the call. */
const BOT_RECORDING_STATUSES = ['in_call_recording', 'in_call_paused']

/** The bot's state now, then those that it has been in. */
function getMeetingBotStatuses({ meeting_bot_status, meeting_bot_status_history }: Meeting): string[] {
  return [meeting_bot_status ?? '', ...(meeting_bot_status_history ?? []).map(({ status }) => status)].filter(Boolean)
}

/** Whether the bot captures the meeting, or has done so. */
export function hasBotCaptureStatus(meeting: Meeting): boolean {
  return getMeetingBotStatuses(meeting).some((status) => BOT_RECORDING_STATUSES.includes(status))
}

/** Whether recording the meeting is the bot's job: it has captured, or it was sent and no device recorded in its place. */
export function isBotMeeting(record: MeetingEntry): boolean {
  const wasBotSent = record.data.is_bot_enabled === true || getMeetingBotStatuses(record.data).length > 0
  return hasBotCaptureStatus(record.data) || (wasBotSent && !isLocalRecording(record))
}
