/** @unbuilt Only holds the place of the recording. */

import { create } from 'zustand'

export interface RecordingStoreState {
  status: 'idle' | 'recording' | 'synced' | 'processing' | 'completed' | 'failed'
  /** The meeting that is being recorded. */
  meetingId: string | null
  /** The transcription stream is being opened again. */
  isReconnecting: boolean
}

/** What the page knows of the recording that the main process runs. */
export const useRecordingStore = create<RecordingStoreState>(() => ({ status: 'idle', meetingId: null, isReconnecting: false }))
