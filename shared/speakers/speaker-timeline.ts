/*
 * Turns sightings of speakers into a list of turns and works out from it who spoke during a
 * stretch of time. Sightings enter through `observe`, `observeSelf` and `clear`, and `#record`
 * either extends the last turn or opens a new one. `intervals` derives the ends of turns on each
 * reading, and `dominantSpeaker` scores them by overlap. What is known of the user's identity is
 * applied both when recording and when scoring, so it may arrive late.
 */
import { normalizeDisplayName } from './normalize-display-name.ts'
import type { SpeakerSource } from './speaker-identification.ts'

const TIMELINE_MAX_EVENTS = 10_000
/** What no source confirms for so long stops counting. */
export const OPEN_INTERVAL_CAP_MS = 10_000
/**
 * Shorter turns are left out on reading but stay in the list, where they still end the turn before
 * them.
 */
const MIN_INTERVAL_MS = 200
const SEGMENT_PAD_BEFORE_MS = 500
const SEGMENT_PAD_AFTER_MS = 300
/**
 * Speech just outside the segment counts for a quarter: 400 ms in the padding weigh as much as 100
 * ms inside.
 */
const PADDING_WEIGHT = 0.25

export interface Person {
  participantId?: string
  name?: string
}

export interface SpeakerObservation {
  participantId?: string
  participantName?: string
  eventTimeMs?: number
}

export interface SelfIdentity {
  participantIds?: readonly string[]
  displayName?: string
}

/**
 * `none` is recorded like a speaker, because only a following event ends a turn before its cap.
 */
type SpeakerState = { kind: 'self' } | { kind: 'none' } | { kind: 'remote'; key: string; participantId?: string; name: string }

interface TimelineEvent {
  atMs: number
  /**
   * The latest sighting that confirmed this state; the cap runs from here, not from `atMs`.
   */
  lastSeenMs: number
  state: SpeakerState
  source: SpeakerSource
}

interface SpeakerInterval {
  startMs: number
  endMs: number
  state: SpeakerState
  source: SpeakerSource
}

export interface RemoteSpeaker {
  kind: 'remote'
  participantId?: string
  name: string
  score: number
  source: SpeakerSource
  /**
   * Start of the first interval that counted for this speaker, which may lie before the segment.
   */
  intervalStartMs: number
  runnerUpScore?: number
}

/** Who was speaking when, by the time of day, and how the user is told from the others. */
export class SpeakerTimeline {
  readonly #now: () => number
  /** In the order of their beginnings. */
  readonly #events: TimelineEvent[] = []
  /**
   * Ids and names are only ever added, so a person once known as the user stays so for the life of
   * the timeline.
   */
  readonly #selfIds = new Set<string>()
  readonly #selfNames = new Set<string>()
  #selfTileConfirmed = false

  constructor(now = () => Date.now()) {
    this.#now = now
  }

  observe(observation: SpeakerObservation & { detectionLagMs: number; source: SpeakerSource }): void {
    const { participantId, eventTimeMs, detectionLagMs, source } = observation
    const name = observation.participantName?.trim() ?? ''
    if (this.isSelf({ participantId, name })) return this.observeSelf({ source, eventTimeMs })
    // Without an id the normalized name is the key, so "Ana" and " ANA " are one speaker. The
    // prefix keeps such keys apart from ids.
    const key = participantId || `name:${normalizeDisplayName(name)}`
    // A sighting without a name counts as nobody speaking, even if it has an id.
    this.#record(name ? { kind: 'remote', key, participantId, name } : { kind: 'none' }, source, eventTimeMs, detectionLagMs)
  }

  clear({ source, eventTimeMs }: { source: SpeakerSource; eventTimeMs?: number }): void {
    this.#record({ kind: 'none' }, source, eventTimeMs)
  }

  observeSelf({ source, eventTimeMs }: { source: SpeakerSource; eventTimeMs?: number }): void {
    this.#record({ kind: 'self' }, source, eventTimeMs)
  }

  setSelf({ participantIds = [], displayName = '' }: SelfIdentity): void {
    // Empty ids and names are skipped, or `isSelf` would take everyone without an id or a name for
    // the user.
    for (const id of participantIds) if (id) this.#selfIds.add(id)
    const name = normalizeDisplayName(displayName)
    if (name) this.#selfNames.add(name)
  }

  hasSelfIdentity(): boolean {
    return this.#selfIds.size > 0 || this.#selfNames.size > 0
  }

  hasSelfParticipantIds(): boolean {
    return this.#selfIds.size > 0
  }

  confirmSelfTile(): void {
    this.#selfTileConfirmed = true
  }

  hasConfirmedSelfTile(): boolean {
    return this.#selfTileConfirmed
  }

  /**
   * Either the id or the name is enough. Missing values become empty strings, which the sets never
   * hold.
   */
  isSelf({ participantId = '', name = '' }: Person): boolean {
    return this.#selfIds.has(participantId) || this.#selfNames.has(normalizeDisplayName(name))
  }

  eventCount(): number {
    return this.#events.length
  }

  /**
   * Gives the turns that touch the range, at their full length and not cut to it.
   */
  intervals(fromMs: number, toMs: number): SpeakerInterval[] {
    // What is asked for has only just been said, so a search from the end is as short in the fourth hour as in the first minute.
    const first = this.#events.findLastIndex(({ atMs }) => atMs <= fromMs)
    // The last event begun by `fromMs` may still reach into the range; those before it ended when
    // their successor began. If there is none, -1 becomes 0 and the list is read from its start.
    return this.#events
      .slice(Math.max(0, first))
      .map(({ atMs, lastSeenMs, state, source }, index, events) => {
        // A turn ends when the next begins, or now if it is the last, but at most ten seconds
        // after it was last confirmed.
        const endMs = Math.min(events[index + 1]?.atMs ?? this.#now(), lastSeenMs + OPEN_INTERVAL_CAP_MS)
        return { startMs: atMs, endMs, state, source }
      })
      .filter(({ startMs, endMs }) => endMs - startMs >= MIN_INTERVAL_MS && endMs > fromMs && startMs < toMs)
  }

  /** The far side's track doesn't carry the user's voice, so any other speaker comes before the user. */
  dominantSpeaker(startWallMs: number, endWallMs: number): RemoteSpeaker | { kind: 'self'; score: number } | undefined {
    const [fromMs, toMs] = [startWallMs - SEGMENT_PAD_BEFORE_MS, endWallMs + SEGMENT_PAD_AFTER_MS]
    const remotes = new Map<string, RemoteSpeaker>()
    let selfScore = 0
    for (const interval of this.intervals(fromMs, toMs)) {
      const { state, source, startMs } = interval
      const core = overlap(interval, startWallMs, endWallMs)
      // The wider overlap includes the core, which is subtracted so that only the padding is
      // reduced. With 500 ms inside and 300 around it, the score is 500 + 75 = 575.
      const score = core + (overlap(interval, fromMs, toMs) - core) * PADDING_WEIGHT
      if (state.kind === 'none' || score <= 0) continue
      // Who the user is may have been learned only since.
      if (state.kind === 'self' || this.isSelf(state)) {
        selfScore += score
        continue
      }
      const { key, participantId, name } = state
      // A speaker's separate turns add up under one key, while name, source and start stay those
      // of the first.
      const speaker = remotes.get(key) ?? { kind: 'remote', participantId, name, score: 0, source, intervalStartMs: startMs }
      speaker.score += score
      remotes.set(key, speaker)
    }
    // The sort is stable and the map keeps insertion order, so on equal scores the one whose turn
    // came first wins.
    const [best, runnerUp] = [...remotes.values()].sort((one, other) => other.score - one.score)
    if (best) return { ...best, runnerUpScore: runnerUp?.score }
    return selfScore > 0 ? { kind: 'self', score: selfScore } : undefined
  }

  #record(state: SpeakerState, source: SpeakerSource, eventTimeMs = this.#now(), lagMs = 0): void {
    // A negative lag is ignored, so a sighting is never moved later.
    const observedMs = eventTimeMs - Math.max(0, lagMs)
    const last = this.#events.at(-1)
    // A turn that has run out stays over, or all that others said while nothing was seen would become part of it.
    if (last && isSameState(last.state, state) && observedMs - last.lastSeenMs <= OPEN_INTERVAL_CAP_MS) {
      // A lagged sighting can be older than the last one and must not shorten the turn.
      last.lastSeenMs = Math.max(last.lastSeenMs, observedMs)
      return
    }
    // Never before the previous beginning: the search in `intervals` and the ends of turns rely on
    // ascending times.
    const atMs = Math.max(observedMs, last?.atMs ?? observedMs)
    this.#events.push({ atMs, lastSeenMs: atMs, state, source })
    if (this.#events.length > TIMELINE_MAX_EVENTS) this.#events.shift()
  }
}

/**
 * Remote speakers are compared by key alone, so a turn keeps the spelling of the name it began
 * with.
 */
function isSameState(one: SpeakerState, other: SpeakerState): boolean {
  return one.kind === 'remote' && other.kind === 'remote' ? one.key === other.key : one.kind === other.kind
}

/**
 * The zero keeps ranges that don't meet from giving a negative length.
 */
function overlap({ startMs, endMs }: SpeakerInterval, fromMs: number, toMs: number): number {
  return Math.max(0, Math.min(endMs, toMs) - Math.max(startMs, fromMs))
}
