import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { laneKeyOf, windowKeyOf } from '#packages/transcription-protocol/index.ts'
import type { LiveSpeech } from '#shared/recording/reduce-live-entries.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { appendEntry, clearPendingEntries, getLiveEntries, getSelfSpeaker, subscribeToLiveEntries } from './live-entry-cache.ts'

/** The lines that were heard live in a meeting. A line that stays as it was stays the same object. */
export function useLiveTranscriptEntries(meetingId: string | null | undefined): { entries: readonly LiveTranscriptEntry[] } {
  const isLive = useRecordingStore((recording) => recording.meetingId === meetingId && isRecordingLive(recording))
  useEffect(() => {
    if (meetingId && !isLive) clearPendingEntries(meetingId)
  }, [meetingId, isLive])

  useEffect(() => {
    if (!meetingId) return undefined
    return window.desktopBridge.recording.onRealtimeTranscript((speech) => {
      // By then the recording store has seen the same message, whoever subscribed first.
      queueMicrotask(() => admitLiveSpeech(meetingId, speech))
    })
  }, [meetingId])

  return { entries: useOfMeeting(meetingId, getLiveEntries) }
}

/** The name that the user's own voice goes by in a meeting, once they have spoken. */
export function useSelfSpeaker(meetingId: string | null | undefined): string | null {
  return useOfMeeting(meetingId, getSelfSpeaker)
}

/** Adds speech to a meeting's lines if the recording store has taken it for that meeting. */
export function admitLiveSpeech(meetingId: string, speech: LiveSpeech): void {
  if (useRecordingStore.getState().meetingId === meetingId && isInRecordingStore(speech)) appendEntry(meetingId, speech)
}

function isInRecordingStore({ segment, isPartial, window }: LiveSpeech): boolean {
  if (!window) return true
  const { acceptedFinalWindows, liveInterims } = useRecordingStore.getState()
  if (!isPartial) return windowKeyOf(window) in acceptedFinalWindows
  const held = liveInterims[laneKeyOf(window)]
  return held?.window.windowSequence === window.windowSequence && held.segment.text === segment.text
}

function useOfMeeting<Value>(meetingId: string | null | undefined, read: (meetingId: string | null | undefined) => Value): Value {
  const subscribe = useCallback((listener: () => void) => (meetingId ? subscribeToLiveEntries(meetingId, listener) : () => {}), [meetingId])
  return useSyncExternalStore(subscribe, () => read(meetingId))
}
