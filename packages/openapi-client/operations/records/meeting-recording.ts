/** A meeting's video at the backend, from the first part of its upload on. */
export interface MeetingRecording {
  id: string
  status: 'CREATED' | 'UPLOADING' | 'COMPLETING' | 'PROCESSING' | 'PROCESSING_FAILED' | 'READY' | 'UPLOAD_FAILED'
  bytes_total: number
  /** Parts are numbered from 1. */
  part_count: number
  /** The bytes of every part but the last. */
  part_size: number
  uploaded_parts: { part_number: number; size_bytes: number }[]
  failure_code?: string | null
}

export interface MeetingRecordingCreateRequest {
  meeting_id: string
  /** The backend takes each only once. */
  client_recording_id: string
  media_format: 'MP4' | 'WEBM'
  file_name: string
  bytes_total: number
  recording_started_at: string
  duration_ms?: number
  /** Where in the transcript the video begins. */
  transcript_offset_ms?: number
}

/** What a part is going to be; the storage takes nothing else under its address. */
export interface PartDeclaration {
  size_bytes: number
  sha256_b64: string
}

/** Where a part is to be put, and with which headers. */
export interface PartUploadTarget {
  url: string
  required_headers: Record<string, string>
}
