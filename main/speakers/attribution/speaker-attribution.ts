/*
 * Turns a finished far-side segment into a name, or into a recorded reason for having none. The
 * segment's times are moved from the recording's clock to wall time, then the speaker timeline is
 * asked first and the roster solver only if the timeline has nobody. Each decision is counted by
 * outcome and handed to the optional listener, while the offsets and scores of lines named by the
 * timeline also go to the alignment statistics. Counts and statistics build up until they are
 * reset.
 */
import type { RemoteSpeaker, SpeakerTimeline } from '#shared/speakers/speaker-timeline.ts'
import { AlignmentStats } from './alignment-stats.ts'
import type { RecordingClock } from './recording-clock.ts'
import type { RosterSolver } from './roster-solver.ts'

/** A piece of the transcript, in the recording's own time. Track 1 is the far side. */
export interface SpokenSegment {
  track: 0 | 1 | null
  isFinal: boolean
  startMs: number
  endMs: number
}

export type AttributionOutcome =
  | 'timeline'
  | 'fallback'
  | 'self'
  | 'blocked_no_self_id'
  | 'blocked_no_self_tile'
  | 'no_clock'
  | 'no_speaker_events'
  | 'no_matching_speaker'
  | 'fallback_is_self'

/** How one segment fared. */
export interface AttributionLine {
  outcome: AttributionOutcome
  /** How long after its speaker began the segment starts. */
  offsetMs?: number
  bestScore?: number
  runnerUpScore?: number
  startMs: number
  endMs: number
  segmentMs: number
  timelineEvents: number
  clockRuns: number
}

interface AttributionParts {
  timeline: SpeakerTimeline
  solver: RosterSolver
  clock: RecordingClock
  onLine?: (line: AttributionLine) => void
}

type Decision = Pick<AttributionLine, 'outcome' | 'offsetMs' | 'bestScore' | 'runnerUpScore'> & { name?: string }

/** Decides whose name a finished sentence of the far side gets. In doubt it gets none. */
export class SpeakerAttribution {
  readonly #parts: AttributionParts
  #outcomes: Partial<Record<AttributionOutcome, number>> = {}
  #alignment = new AlignmentStats()

  constructor(parts: AttributionParts) {
    this.#parts = parts
  }

  /**
   * Segments of another track and unfinished ones return before anything is counted or reported.
   * Each call for a finished far-side segment counts anew, through nameFor too, so ask once per
   * segment.
   */
  attribute({ track, isFinal, startMs, endMs }: SpokenSegment): { name: string; via: 'timeline' | 'fallback' } | undefined {
    if (track !== 1 || !isFinal) return undefined
    const { timeline, clock, onLine } = this.#parts
    const { name, ...decision } = this.#decide(clock.toWallMs(startMs, 'start'), clock.toWallMs(endMs, 'end'))
    this.#outcomes[decision.outcome] = (this.#outcomes[decision.outcome] ?? 0) + 1
    onLine?.({
      ...decision,
      startMs,
      endMs,
      segmentMs: endMs - startMs,
      timelineEvents: timeline.eventCount(),
      clockRuns: clock.runCount()
    })
    return name === undefined ? undefined : { name, via: decision.outcome === 'timeline' ? 'timeline' : 'fallback' }
  }

  nameFor(segment: SpokenSegment): string | undefined {
    return this.attribute(segment)?.name
  }

  /**
   * The total sums every outcome, including those without a field of their own here, such as
   * no_clock, so the fields shown need not add up to it.
   */
  snapshot() {
    const { timeline = 0, fallback = 0, self = 0, blocked_no_self_id = 0, blocked_no_self_tile = 0 } = this.#outcomes
    return {
      track1Finals: Object.values(this.#outcomes).reduce((sum, count) => sum + count, 0),
      named: timeline + fallback,
      namedByFallback: fallback,
      selfCovered: self,
      blockedNoSelfId: blocked_no_self_id,
      blockedNoSelfTile: blocked_no_self_tile
    }
  }

  alignmentStats(): AlignmentStats {
    return this.#alignment
  }

  alignmentSnapshot() {
    return this.#alignment.snapshot()
  }

  /**
   * A fresh statistics object is put in place, so one fetched earlier through alignmentStats gets
   * no more lines.
   */
  reset(): void {
    this.#outcomes = {}
    this.#alignment = new AlignmentStats()
  }

  #decide(startWallMs: number | undefined, endWallMs: number | undefined): Decision {
    if (startWallMs === undefined || endWallMs === undefined) return { outcome: 'no_clock' }
    const { timeline, solver } = this.#parts
    // Start and end are converted separately, so the end can land before the start. A start of
    // 5000 and an end of 4990 become the range 5000 to 5000, not a reversed one.
    const speaker = timeline.dominantSpeaker(startWallMs, Math.max(startWallMs, endWallMs))
    if (speaker?.kind === 'self') return { outcome: 'self', bestScore: speaker.score }
    if (speaker) return this.#judge(speaker, startWallMs)
    // The solver is asked about the middle of the segment: 10,000 to 14,000 asks about 12,000. A
    // segment that reaches past the edge of a span can thus still get its name.
    const name = solver.candidateAt((startWallMs + endWallMs) / 2)
    if (!name) return { outcome: timeline.eventCount() === 0 ? 'no_speaker_events' : 'no_matching_speaker' }
    return timeline.isSelf({ name }) ? { outcome: 'fallback_is_self' } : { outcome: 'fallback', name }
  }

  /** As long as the user's tile in Meet isn't known, the speaker may be the user. */
  #judge({ name, source, score, runnerUpScore, intervalStartMs }: RemoteSpeaker, startWallMs: number): Decision {
    const { timeline } = this.#parts
    // The offset is negative when the segment starts before the speaker's interval. Blocked lines
    // carry these figures to the listener as well, but do not enter the alignment statistics.
    const scores = { offsetMs: startWallMs - intervalStartMs, bestScore: score, runnerUpScore }
    if (source === 'meet-extension' && !timeline.hasSelfParticipantIds()) return { outcome: 'blocked_no_self_id', ...scores }
    if (source === 'meet-ax' && !timeline.hasConfirmedSelfTile()) return { outcome: 'blocked_no_self_tile', ...scores }
    this.#alignment.recordNamedLine(scores)
    return { outcome: 'timeline', name, ...scores }
  }
}
