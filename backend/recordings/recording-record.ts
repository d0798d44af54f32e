import type { MeetingRecording, MeetingRecordingCreateRequest } from '#packages/openapi-client/operations/index.ts'
import type { Records } from '../storage/records.ts'

/** A video that somebody uploads. Which of its parts have come only the storage knows. */
export interface RecordingRecord extends MeetingRecordingCreateRequest, Omit<MeetingRecording, 'uploaded_parts'> {
  user_id: string
  created_at: string
}

/** A meeting has one video at most; uploads that were given up do not count. */
export function videoOfMeeting(records: Records, meetingId: string): RecordingRecord | undefined {
  return records.of('meeting_recording').find(({ meeting_id, status }) => meeting_id === meetingId && status === 'READY')
}

export function takesParts({ status }: RecordingRecord): boolean {
  return status === 'CREATED' || status === 'UPLOADING'
}

export function sizeOfPart({ part_count, part_size, bytes_total }: RecordingRecord, partNumber: number): number {
  return partNumber < part_count ? part_size : bytes_total - part_size * (part_count - 1)
}
