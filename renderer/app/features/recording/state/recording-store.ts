import { create } from 'zustand'
import type { TranscriptSegment, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'
import type { AudioLevels, RecordingInterruption } from '#shared/recording/recording-events.ts'
import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { mergeSegment, noSentences, raise, type LiveTranscript } from './live-transcript.ts'

export interface RecordingStoreState extends LiveTranscript {
  /** "synced" is recording with a session to save to. */
  status: 'idle' | 'recording' | 'synced' | 'processing' | 'completed' | 'failed'
  /** The main process's name for the recording. */
  currentWindowId: string | null
  /** Nobody has spoken for a while. */
  isTranscriptQuiet: boolean
  /** Milliseconds since the epoch. */
  startedAt: number | null
  recordingMode: RecordingMode | null
  /** After "session_sync" the recording goes on. */
  error: { message: string; type: 'session_sync' | 'ipc' } | null
  /** The computer's own sound is not being recorded. */
  speakerUnavailable: { message: string } | null
  permissionsGranted: boolean
  permissionsMissing: boolean
  /** The meeting that is being recorded. */
  meetingId: string | null
  meetingTitle: string | null
  /** The backend's local meeting session, to which the speech is saved. */
  sessionId: string | null
  createdNoteId: string | null
  /** The meeting that the quick title and summary are about. */
  quickIntelMeetingId: string | null
  quickTitle: string | null
  quickSummary: string | null
  /** The transcription stream is being opened again. */
  isReconnecting: boolean
  /** What the meters show, from 0 to 1. */
  audioLevel: number
  audioLevelReadings: { rms: number; peak: number; db: number }
  /** The meeting whose recording ended last, and can be resumed. */
  pausedMeetingId: string | null
  /** The recording that broke off or could not start and is going to record by itself, and then those with words to write down. */
  interruptions: readonly RecordingInterruption[]
  /** Rises with every start. A flow reads it before it waits, so that its late steps leave a newer recording alone. */
  activationSequence: number
}

interface RecordingActions {
  setRecordingStarted(
    windowId: string,
    startedAt: number,
    meetingId: string | null,
    mode: RecordingMode,
    meetingTitle?: string | null
  ): void
  /** Ends the live state and keeps the finals. Answers false, and does nothing, when that activation is not the newest. */
  setRecordingEnded(activation?: number): boolean
  setSessionSynced(sessionId: string): void
  /** Names the session of a recording that ended while the page was away. */
  restorePendingPersistence(sessionId: string, recordingMode: RecordingMode | null): void
  restoreEpochWatermarks(watermarks: Record<string, number>): void
  /** Answers whether the segment was taken. */
  addTranscriptSegment(segment: TranscriptSegment, isPartial: boolean, window?: TranscriptWindowIdentity | null): boolean
  clearTranscripts(): void
  setProcessingStarted(): void
  setCompleted(noteId?: string): void
  setFailed(message: string, type: 'session_sync' | 'ipc'): void
  clearError(): void
  setSpeakerUnavailable(message: string): void
  setTranscriptQuiet(windowId: string, isQuiet: boolean): void
  setPermissionsGranted(): void
  setPermissionsMissing(): void
  setReconnecting(isReconnecting: boolean): void
  setAudioLevel(level: number): void
  setAudioLevelReadings(levels: Pick<AudioLevels, 'level'> & Partial<AudioLevels>): void
  setMeetingTitle(title: string | null): void
  setQuickIntel(meetingId: string, title: string | null, summary: string | null): void
  clearPausedMeeting(): void
  setInterruptions(interruptions: readonly RecordingInterruption[]): void
  /** Forgets everything but the activation's number, which a late step of an earlier recording must never meet again. */
  reset(): void
}

const NOTHING_HEARD_YET = {
  isTranscriptQuiet: false,
  partialSegment: null,
  liveInterims: {},
  highestEpochSeen: {},
  highestFinalWindowSeen: {},
  error: null,
  sessionId: null,
  audioLevel: 0,
  audioLevelReadings: { rms: 0, peak: 0, db: 0 }
} satisfies Partial<RecordingStoreState>

const NOT_RECORDING = {
  ...NOTHING_HEARD_YET,
  status: 'idle',
  currentWindowId: null,
  startedAt: null,
  recordingMode: null,
  speakerUnavailable: null,
  meetingId: null,
  meetingTitle: null,
  quickIntelMeetingId: null,
  quickTitle: null,
  quickSummary: null,
  isReconnecting: false
} satisfies Partial<RecordingStoreState>

function blankState(): Omit<RecordingStoreState, 'activationSequence'> {
  return {
    ...NOT_RECORDING,
    ...noSentences(),
    permissionsGranted: false,
    permissionsMissing: false,
    createdNoteId: null,
    pausedMeetingId: null,
    interruptions: []
  }
}

/** What the page knows of the recording that the main process runs. */
export const useRecordingStore = create<RecordingStoreState & RecordingActions>((set, get) => {
  /** Nobody hears of a change that is none. */
  function change(fields: Partial<RecordingStoreState>): void {
    const state = get()
    if (Object.entries(fields).some(([name, value]) => state[name as keyof RecordingStoreState] !== value)) set(fields)
  }

  return {
    ...blankState(),
    activationSequence: 0,

    setRecordingStarted: (currentWindowId, startedAt, meetingId, recordingMode, meetingTitle = null) =>
      set({
        ...NOTHING_HEARD_YET,
        ...noSentences(),
        status: 'recording',
        activationSequence: get().activationSequence + 1,
        currentWindowId,
        startedAt,
        meetingId,
        recordingMode,
        meetingTitle,
        pausedMeetingId: null
      }),

    setRecordingEnded(activation) {
      const { activationSequence, meetingId, pausedMeetingId } = get()
      if (activation !== undefined && activation !== activationSequence) return false
      change({ ...NOT_RECORDING, pausedMeetingId: meetingId ?? pausedMeetingId })
      return true
    },

    setSessionSynced(sessionId) {
      const { status } = get()
      if (status === 'recording' || status === 'failed') set({ status: 'synced', sessionId, error: null })
    },

    restorePendingPersistence: (sessionId, recordingMode) => change({ sessionId, recordingMode }),

    restoreEpochWatermarks: (watermarks) =>
      change({
        highestEpochSeen: Object.entries(watermarks).reduce((known, [scope, epoch]) => raise(known, scope, epoch), get().highestEpochSeen)
      }),

    addTranscriptSegment(segment, isPartial, window) {
      const { isAccepted, changes } = mergeSegment(get(), segment, isPartial, window)
      if (isAccepted) set(changes)
      else change(changes)
      return isAccepted
    },

    setTranscriptQuiet(windowId, isTranscriptQuiet) {
      const { status, currentWindowId } = get()
      if (status !== 'idle' && windowId === currentWindowId) change({ isTranscriptQuiet })
    },

    setAudioLevelReadings({ level, rmsLevel = level, peakLevel = level, dbLevel = level }) {
      const rms = clampLevel(rmsLevel)
      set({ audioLevel: rms, audioLevelReadings: { rms, peak: clampLevel(peakLevel), db: clampLevel(dbLevel) } })
    },

    setAudioLevel: (level) => get().setAudioLevelReadings({ level }),
    clearTranscripts: () => set(noSentences()),
    setProcessingStarted: () => change({ status: 'processing', error: null }),
    setCompleted: (noteId) => change({ status: 'completed', createdNoteId: noteId ?? null }),
    setFailed: (message, type) => set({ error: { message, type }, status: type === 'session_sync' ? get().status : 'failed' }),
    clearError: () => change({ error: null }),
    setSpeakerUnavailable: (message) => set({ speakerUnavailable: { message } }),
    setPermissionsGranted: () => change({ permissionsGranted: true, permissionsMissing: false }),
    setPermissionsMissing: () => change({ permissionsMissing: true }),
    setReconnecting: (isReconnecting) => change({ isReconnecting }),
    setMeetingTitle: (meetingTitle) => change({ meetingTitle }),
    setQuickIntel: (quickIntelMeetingId, quickTitle, quickSummary) => change({ quickIntelMeetingId, quickTitle, quickSummary }),
    clearPausedMeeting: () => change({ pausedMeetingId: null }),
    setInterruptions: (interruptions) => set({ interruptions }),
    reset: () => set(blankState())
  }
})

/** The recording of this meeting, if the page holds it. That of another one may still be ending. */
export function heldRecordingOf(meetingId: string | null): RecordingStoreState | undefined {
  const recording = useRecordingStore.getState()
  return recording.meetingId === meetingId ? recording : undefined
}

/** Whether a recording runs. It does so through a reconnect, too. */
export function isRecordingLive({ status }: Pick<RecordingStoreState, 'status'>): boolean {
  return status === 'recording' || status === 'synced'
}

function clampLevel(level: number): number {
  return Math.min(1, Math.max(0, level))
}
