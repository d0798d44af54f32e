import { FAST_MEETING_QA_AGENT, type ChatAgent } from './stored-meeting-chat-index.ts'

let isBeingRecorded = (_meetingId: string) => false

/** Lets the chats know which meeting this device is recording. */
export function setRecordedMeetingCheck(check: (meetingId: string) => boolean): void {
  isBeingRecorded = check
}

/** While a meeting is being recorded here its chat is the quick one, otherwise the full one. */
export function resolveMeetingChatAgent(meetingId: string): ChatAgent | undefined {
  return isBeingRecorded(meetingId) ? FAST_MEETING_QA_AGENT : undefined
}
