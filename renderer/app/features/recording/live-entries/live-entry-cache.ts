import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { LiveEntryList } from './live-entry-list.ts'

const MAX_MEETINGS = 20
const MICROPHONE_TRACK = 0
const NO_ENTRIES: readonly LiveTranscriptEntry[] = []

interface LiveMeeting {
  lines: LiveEntryList
  /** The name that the user's own voice goes by. */
  selfSpeaker: string | null
}

/** What was heard live outlasts the views that show it. The meeting that was spoken in last stands last. */
const entryCache = new Map<string, LiveMeeting>()
const listeners = new Map<string, Set<() => void>>()

export function getLiveEntries(meetingId: string | null | undefined): readonly LiveTranscriptEntry[] {
  return entryCache.get(meetingId ?? '')?.lines.entries ?? NO_ENTRIES
}

export function getSelfSpeaker(meetingId: string | null | undefined): string | null {
  return entryCache.get(meetingId ?? '')?.selfSpeaker ?? null
}

/** Hears when a meeting's lines or the user's name in it change. */
export function subscribeToLiveEntries(meetingId: string, listener: () => void): () => void {
  const ofMeeting = listeners.get(meetingId) ?? new Set()
  listeners.set(meetingId, ofMeeting.add(listener))
  return () => {
    if (ofMeeting.delete(listener) && ofMeeting.size === 0) listeners.delete(meetingId)
  }
}

export function appendEntry(meetingId: string, speech: RealtimeTranscriptEvent): void {
  const meeting = keepAsLatest(meetingId)
  const isRenamed = rememberSelfSpeaker(meeting, speech)
  if (meeting.lines.add(speech) || isRenamed) notify(meetingId)
}

/** Drops the lines that no final will follow any more. */
export function clearPendingEntries(meetingId: string): void {
  if (entryCache.get(meetingId)?.lines.dropPending()) notify(meetingId)
}

/** Forgets every meeting, for the next user. */
export function clearLiveEntries(): void {
  for (const meetingId of entryCache.keys()) forget(meetingId)
}

function keepAsLatest(meetingId: string): LiveMeeting {
  const meeting = entryCache.get(meetingId) ?? { lines: new LiveEntryList(), selfSpeaker: null }
  entryCache.delete(meetingId)
  entryCache.set(meetingId, meeting)
  const [oldest] = entryCache.keys()
  if (entryCache.size > MAX_MEETINGS) forget(oldest!)
  return meeting
}

function rememberSelfSpeaker(meeting: LiveMeeting, speech: RealtimeTranscriptEvent): boolean {
  const speaker = selfSpeakerOf(speech)
  if (!speaker || speaker === meeting.selfSpeaker) return false
  meeting.selfSpeaker = speaker
  return true
}

function selfSpeakerOf({ segment, window }: RealtimeTranscriptEvent): string | undefined {
  return window?.track === MICROPHONE_TRACK ? segment.speaker : undefined
}

function forget(meetingId: string): void {
  entryCache.delete(meetingId)
  notify(meetingId)
}

function notify(meetingId: string): void {
  for (const listener of listeners.get(meetingId) ?? []) listener()
}
