import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { reduceLiveEntries } from '#shared/recording/reduce-live-entries.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'

const MAX_MEETINGS = 20
const NO_ENTRIES: readonly LiveTranscriptEntry[] = []

/** What was heard live outlasts the views that show it. The meeting that was spoken in last stands last. */
const entryCache = new Map<string, readonly LiveTranscriptEntry[]>()
const listeners = new Map<string, Set<() => void>>()

export function getLiveEntries(meetingId: string | null | undefined): readonly LiveTranscriptEntry[] {
  return entryCache.get(meetingId ?? '') ?? NO_ENTRIES
}

/** Hears when a meeting's lines change. */
export function subscribeToLiveEntries(meetingId: string, listener: () => void): () => void {
  const ofMeeting = listeners.get(meetingId) ?? new Set()
  listeners.set(meetingId, ofMeeting.add(listener))
  return () => {
    if (ofMeeting.delete(listener) && ofMeeting.size === 0) listeners.delete(meetingId)
  }
}

export function appendEntry(meetingId: string, speech: RealtimeTranscriptEvent): void {
  keep(meetingId, reduceLiveEntries(getLiveEntries(meetingId), speech))
}

/** Drops the lines that no final will follow any more. */
export function clearPendingEntries(meetingId: string): void {
  const entries = getLiveEntries(meetingId)
  const finals = entries.filter(({ isFinal }) => isFinal)
  if (finals.length < entries.length) keep(meetingId, finals)
}

/** Forgets every meeting, for the next user. */
export function clearLiveEntries(): void {
  for (const meetingId of entryCache.keys()) forget(meetingId)
}

function keep(meetingId: string, entries: readonly LiveTranscriptEntry[]): void {
  if (entries === entryCache.get(meetingId)) return
  entryCache.delete(meetingId)
  entryCache.set(meetingId, entries)
  const [oldest] = entryCache.keys()
  if (entryCache.size > MAX_MEETINGS) forget(oldest!)
  notify(meetingId)
}

function forget(meetingId: string): void {
  entryCache.delete(meetingId)
  notify(meetingId)
}

function notify(meetingId: string): void {
  for (const listener of listeners.get(meetingId) ?? []) listener()
}
