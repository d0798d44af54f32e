import { useCallback, useSyncExternalStore } from 'react'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { getLiveEntries, subscribeToLiveEntries } from './live-entry-cache.ts'

/** The lines that were heard live in a meeting. A line that stays as it was stays the same object. */
export function useLiveTranscriptEntries(meetingId: string | null | undefined): { entries: readonly LiveTranscriptEntry[] } {
  const subscribe = useCallback((listener: () => void) => (meetingId ? subscribeWhileSeen(meetingId, listener) : () => {}), [meetingId])
  return { entries: useSyncExternalStore(subscribe, () => getLiveEntries(meetingId)) }
}

/** Nothing is drawn for a window that nobody sees. It catches up when it is shown again. */
function subscribeWhileSeen(meetingId: string, listener: () => void): () => void {
  const tell = () => document.hidden || listener()
  const unsubscribe = subscribeToLiveEntries(meetingId, tell)
  document.addEventListener('visibilitychange', tell)
  return () => {
    unsubscribe()
    document.removeEventListener('visibilitychange', tell)
  }
}
