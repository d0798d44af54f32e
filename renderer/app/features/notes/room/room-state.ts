/** How a note view stands with its room. */
export interface RoomState {
  connectionStatus: 'connecting' | 'connected' | 'disconnected'
  syncStatus: 'not-started' | 'syncing' | 'synced' | 'failed'
  error: string | null
  /** False once the room has said for good that the user may not open the note, or not write in it. */
  isRetryable: boolean
}

export const UNOPENED_ROOM: RoomState = { connectionStatus: 'connecting', syncStatus: 'not-started', error: null, isRetryable: true }
