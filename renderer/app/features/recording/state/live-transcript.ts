import {
  epochScopeKeyOf,
  laneKeyOf,
  sameLaneScope,
  windowKeyOf,
  type TranscriptSegment,
  type TranscriptWindowIdentity
} from '#packages/transcription-protocol/index.ts'
import { omitKeys } from '../../../base/lists/omit-keys.ts'

/** The newest unfinished sentence of a lane. */
export interface HeldInterim {
  segment: TranscriptSegment
  window: TranscriptWindowIdentity
}

/**
 * What has been heard in a recording, with each sentence once, however often and in whatever order it came. The collections of
 * finals grow in place, as copying them would make each sentence dearer than the last: select a length or an entry, not one of them.
 */
export interface LiveTranscript {
  /** The finals, in the order of their arrival. */
  transcriptSegments: TranscriptSegment[]
  /** The interim that is shown below them. */
  partialSegment: TranscriptSegment | null
  /** By lane key. */
  liveInterims: Record<string, HeldInterim>
  /** By epoch scope key. */
  highestEpochSeen: Record<string, number>
  /** By lane key. */
  highestFinalWindowSeen: Record<string, number>
  /** By window key. */
  acceptedFinalWindows: Record<string, true>
}

interface Merge {
  isAccepted: boolean
  changes: Partial<LiveTranscript>
}

/** No sentences. What tells late interims from new ones is no part of it. */
export function noSentences(): Omit<LiveTranscript, 'highestEpochSeen' | 'highestFinalWindowSeen'> {
  return {
    transcriptSegments: [],
    partialSegment: null,
    liveInterims: {},
    acceptedFinalWindows: {}
  }
}

/** What a segment changes in the transcript. One without a window belongs to no lane and is taken as it comes. */
export function mergeSegment(
  transcript: LiveTranscript,
  segment: TranscriptSegment,
  isPartial: boolean,
  window?: TranscriptWindowIdentity | null
): Merge {
  if (window) return isPartial ? mergeInterim(transcript, segment, window) : mergeFinal(transcript, segment, window)
  if (!isPartial) transcript.transcriptSegments.push(segment)
  return { isAccepted: true, changes: { partialSegment: isPartial ? segment : null } }
}

function mergeInterim(transcript: LiveTranscript, segment: TranscriptSegment, window: TranscriptWindowIdentity): Merge {
  const { liveInterims, highestEpochSeen, highestFinalWindowSeen } = transcript
  const lane = laneKeyOf(window)
  const isFinished = (highestFinalWindowSeen[lane] ?? -1) >= window.windowSequence
  if (isFinished || isSupersededEpoch(highestEpochSeen, window)) return { isAccepted: false, changes: {} }
  return {
    isAccepted: true,
    changes: {
      liveInterims: { ...omitKeys(liveInterims, supersededLaneKeys(liveInterims, window)), [lane]: { segment, window } },
      highestEpochSeen: raise(highestEpochSeen, epochScopeKeyOf(window), window.providerEpoch),
      partialSegment: segment
    }
  }
}

/** A final of an old epoch is speech all the same, and even a duplicate ends the interims before it. */
function mergeFinal(transcript: LiveTranscript, segment: TranscriptSegment, window: TranscriptWindowIdentity): Merge {
  const { transcriptSegments, acceptedFinalWindows } = transcript
  const [lane, key] = [laneKeyOf(window), windowKeyOf(window)]
  const isAccepted = !acceptedFinalWindows[key]
  if (isAccepted) {
    transcriptSegments.push(segment)
    acceptedFinalWindows[key] = true
  }
  const over = supersededLaneKeys(transcript.liveInterims, window)
  const held = transcript.liveInterims[lane]
  if (held && held.window.windowSequence <= window.windowSequence) over.push(lane)
  const liveInterims = omitKeys(transcript.liveInterims, over)
  return {
    isAccepted,
    changes: {
      liveInterims,
      partialSegment: newestInterimSegment(liveInterims),
      highestEpochSeen: raise(transcript.highestEpochSeen, epochScopeKeyOf(window), window.providerEpoch),
      highestFinalWindowSeen: raise(transcript.highestFinalWindowSeen, lane, window.windowSequence)
    }
  }
}

/** The watermarks with one of them at least this high. */
export function raise(watermarks: Record<string, number>, key: string, value: number): Record<string, number> {
  return (watermarks[key] ?? -1) >= value ? watermarks : { ...watermarks, [key]: value }
}

/** Whether a final comes after its lane has gone on to another window. */
export function isDelayedFinal(held: HeldInterim | undefined, window: TranscriptWindowIdentity): boolean {
  return held !== undefined && held.window.windowSequence !== window.windowSequence
}

function isSupersededEpoch(highestEpochSeen: Record<string, number>, window: TranscriptWindowIdentity): boolean {
  return (highestEpochSeen[epochScopeKeyOf(window)] ?? -1) > window.providerEpoch
}

function supersededLaneKeys(liveInterims: Record<string, HeldInterim>, window: TranscriptWindowIdentity): string[] {
  return Object.entries(liveInterims)
    .filter(([, held]) => sameLaneScope(held.window, window) && held.window.providerEpoch < window.providerEpoch)
    .map(([lane]) => lane)
}

/** The interim that reaches furthest in time. */
function newestInterimSegment(liveInterims: Record<string, HeldInterim>): TranscriptSegment | null {
  const [newest] = Object.values(liveInterims).sort(
    (a, b) => b.segment.endTime - a.segment.endTime || b.window.windowSequence - a.window.windowSequence
  )
  return newest?.segment ?? null
}
