import type { MeetingRecording, MeetingRecordingCreateRequest } from '#packages/openapi-client/operations/index.ts'

/** A video that somebody uploads. Which of its parts have come only the storage knows. */
export interface RecordingRecord extends MeetingRecordingCreateRequest, Omit<MeetingRecording, 'uploaded_parts'> {
  user_id: string
  created_at: string
}

export function takesParts({ status }: RecordingRecord): boolean {
  return status === 'CREATED' || status === 'UPLOADING'
}

export function sizeOfPart({ part_count, part_size, bytes_total }: RecordingRecord, partNumber: number): number {
  return partNumber < part_count ? part_size : bytes_total - part_size * (part_count - 1)
}
