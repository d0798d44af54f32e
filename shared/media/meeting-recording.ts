export type RecordingFormat = 'webm' | 'mp4'

/** In every text that refuses a folder for not being the user's alone. Pages show such a text as it is. */
export const OTHERS_COULD_CHANGE_VIDEO = 'could take or replace the video'

/** A video recording of a meeting on this computer. */
export interface RecordingIndexEntry {
  root: string
  sessionId: string
  recordingId: string
  createdAt: string
  partial: boolean
  videoBytes?: number
  meetingId?: string
  /** WebM when absent. */
  format?: RecordingFormat
  /** Present once it was exported in this run of the app. */
  playback?: MeetingMediaPlayback
  /** Present while it is not finished. */
  status?: 'recording' | 'finalizing'
}

/** The file that plays a recording, picture and sound together. */
export interface MeetingMediaPlayback {
  path: string
  /** Under which the page can play it. */
  url: string
  alignment: 'estimated'
  sourceTracks?: SourceTracks
  sessionId: string
  recordingId: string
  format: RecordingFormat
  meetingId?: string
}

/** The microphone and the computer's sound as files of their own beside the playback. */
export interface SourceTracks {
  status: 'complete' | 'failed'
  alignment: 'playback-timeline'
  codec: 'aac'
  bitrate: number
  sampleRate: number
  channels: number
  microphoneFile?: string
  systemFile?: string
}

/** The room that finished recordings take, oldest first. */
export interface MeetingMediaStorageUsage {
  usedBytes: number
  recordings: StoredRecording[]
}

export interface StoredRecording {
  sessionId: string
  meetingId?: string
  createdAt: string
  bytes: number
  /** In use, so it cannot be deleted now. */
  busy: boolean
  /** The video plays in Kiroa, too. */
  hasCopy: boolean
}

export interface DeletedRecordings {
  deletedSessionIds: string[]
  freedBytes: number
  failedSessionIds: string[]
}
