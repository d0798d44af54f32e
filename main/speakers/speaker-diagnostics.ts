import { randomUUID } from 'node:crypto'
import type { SpeakerIdentificationConfig, SpeakerSource } from '#shared/speakers/speaker-identification.ts'
import type { DetectedProcess, DetectionUpdate } from '../meetings/detection/detection-update.ts'
import type { RosterObservation } from './attribution/roster-solver.ts'
import type { AttributionLine, AttributionOutcome, SpokenSegment } from './attribution/speaker-attribution.ts'
import { log, logEvent } from './speaker-log.ts'

const SPEAKER_DIAGNOSTICS_INTERVAL_MS = 30_000
const MAX_BUNDLE_IDS = 5

export type ActivationReason = 'enabled' | 'feature_disabled' | 'preference_disabled' | 'all_sources_disabled'

export type ReaderStatus =
  | 'starting'
  | 'started'
  | 'start_failed'
  | 'exited'
  | 'restart_exhausted'
  | 'unavailable'
  | 'stopped'
  | 'source_disabled'
  | 'extension_active'
  | 'factory_unavailable'
  | 'accessibility_not_granted'

export interface MeetingDetection {
  update: DetectionUpdate
  /** The app with a reader that holds the microphone. */
  holderBundleId: string | undefined
}

export interface SpeakerDiagnosticsOptions {
  meetingId: string | null
  recordingSessionId: string | null
  reason: ActivationReason
  flags: Omit<SpeakerIdentificationConfig, 'selfDisplayName' | 'meetAxConfig'>
  platform: string
  now: () => number
}

type SourceRecord = Record<'remote' | 'self' | 'clear' | 'rosters', number> & {
  last_event_at_ms: number | null
  latest_roster: object | null
}

/** Tells the log why the sentences of one recording got their names or none. It never writes a name. */
export class SpeakerDiagnostics {
  /** What every line about this recording begins with. */
  readonly context: { speaker_session_id: string; meeting_id: string | null; recording_session_id: string | null }
  readonly #reason: ActivationReason
  readonly #now: () => number
  readonly #startedAtMs: number
  readonly #timer: NodeJS.Timeout | undefined
  readonly #sources = new Map<SpeakerSource, SourceRecord>()
  readonly #seen = {
    outcome_counts: {} as Partial<Record<AttributionOutcome | 'disabled', number>>,
    final_tracks: { system: 0, microphone: 0, unknown: 0 },
    last_segment: null as { start_ms: number; end_ms: number; outcome: AttributionOutcome } | null,
    detection_polls: {} as Partial<Record<string, number>>,
    latest_detection: { status: 'not_observed' } as Record<string, unknown>,
    reader_status: {} as Partial<Record<SpeakerSource, ReaderStatus>>
  }
  #closed = false

  constructor({ meetingId, recordingSessionId, reason, flags, platform, now }: SpeakerDiagnosticsOptions) {
    this.context = { speaker_session_id: randomUUID(), meeting_id: meetingId, recording_session_id: recordingSessionId }
    this.#reason = reason
    this.#now = now
    this.#startedAtMs = now()
    this.write('speaker-identification-start', { reason, platform, flags })
    if (reason === 'enabled') this.#timer = setInterval(() => this.checkpoint(), SPEAKER_DIAGNOSTICS_INTERVAL_MS).unref()
  }

  bindRecordingSession(id: string): void {
    if (this.#closed || id === this.context.recording_session_id) return
    this.context.recording_session_id = id
    this.write('speaker-identification-linked')
  }

  recordInput({ track, isFinal }: Pick<SpokenSegment, 'track' | 'isFinal'>): void {
    if (this.#closed || !isFinal) return
    this.#seen.final_tracks[track === 1 ? 'system' : track === 0 ? 'microphone' : 'unknown'] += 1
    if (track === 1 && this.#reason !== 'enabled') countUp(this.#seen.outcome_counts, 'disabled')
  }

  recordAttribution({ outcome, startMs, endMs, clockRuns, timelineEvents }: AttributionLine): void {
    if (this.#closed) return
    const segment = { start_ms: startMs, end_ms: endMs, outcome }
    this.#seen.last_segment = segment
    if (countUp(this.#seen.outcome_counts, outcome) > 1 || outcome === 'timeline' || outcome === 'fallback') return
    this.write('speaker-attribution-missing', { ...this.snapshot(), ...segment, clock_runs: clockRuns, timeline_events: timelineEvents })
  }

  recordDetection(detection: MeetingDetection): void {
    if (this.#closed) return
    const { isApiSupported, activeInputCount, processes, otherProcesses = [] } = detection.update
    const status = detectionStatus(detection)
    countUp(this.#seen.detection_polls, status)
    this.#seen.latest_detection = {
      status,
      api_supported: isApiSupported,
      active_input_count: activeInputCount,
      recognized_process_count: processes.length,
      other_process_count: otherProcesses.length,
      reader_bundle_id: detection.holderBundleId ?? null,
      recognized_bundle_ids: safeBundleIds(processes),
      unrecognized_bundle_ids: safeBundleIds(otherProcesses)
    }
  }

  setReaderStatus(source: SpeakerSource, status: ReaderStatus): void {
    if (!this.#closed) this.#seen.reader_status[source] = status
  }

  /** A reader that has failed keeps its reason. */
  stopReader(source: SpeakerSource): void {
    const status = this.#seen.reader_status[source]
    if (status === 'starting' || status === 'started') this.setReaderStatus(source, 'stopped')
  }

  recordSourceEvent(source: SpeakerSource, kind: 'remote' | 'self' | 'clear'): void {
    if (this.#closed) return
    const record = this.#recordOf(source)
    record[kind] += 1
    record.last_event_at_ms = this.#now()
  }

  recordRoster(source: SpeakerSource, reading: RosterObservation): void {
    if (this.#closed) return
    const record = this.#recordOf(source)
    record.rosters += 1
    record.latest_roster = {
      remote_tiles: reading.remoteNames.length,
      unnamed_remote_tiles: reading.unnamedRemoteTiles,
      participant_count: reading.participantCount,
      count_required: reading.countRequired ?? false,
      self_known: reading.selfKnown,
      observed_at_ms: reading.observedAtMs
    }
  }

  snapshot() {
    const now = this.#now()
    const sources = [...this.#sources].map(([source, record]) => {
      const sinceMs = record.last_event_at_ms === null ? null : now - record.last_event_at_ms
      return [source, { ...record, ms_since_last_event: sinceMs }] as const
    })
    return structuredClone({
      ...this.context,
      activation_reason: this.#reason,
      elapsed_ms: Math.max(0, now - this.#startedAtMs),
      ...this.#seen,
      sources: Object.fromEntries(sources)
    })
  }

  checkpoint(phase: 'periodic' | 'final' = 'periodic'): void {
    this.write('speaker-identification-diagnostics', { phase, ...this.snapshot() })
  }

  finish({ logFinal = true } = {}): void {
    if (this.#closed) return
    this.#closed = true
    clearInterval(this.#timer)
    if (logFinal) this.checkpoint('final')
  }

  write(event: string, fields: object = {}): void {
    logEvent({ ...this.context, event, ...fields })
  }

  #recordOf(source: SpeakerSource): SourceRecord {
    const record = this.#sources.get(source) ?? { remote: 0, self: 0, clear: 0, rosters: 0, last_event_at_ms: null, latest_roster: null }
    this.#sources.set(source, record)
    return record
  }
}

/** One line a sentence, for whoever tunes the timing. */
export function logAttributionLine({ segmentMs, outcome, offsetMs, bestScore, runnerUpScore, clockRuns }: AttributionLine): void {
  const whole = (value: number | undefined) => (value === undefined ? null : Math.round(value))
  const scores = { offset_ms: whole(offsetMs), best_score: whole(bestScore), runner_up_score: whole(runnerUpScore) }
  log.info('speaker-attribution-line %s', JSON.stringify({ segment_ms: segmentMs, outcome, ...scores, clock_runs: clockRuns }))
}

function countUp<Key extends string>(counts: Partial<Record<Key, number>>, key: Key): number {
  return (counts[key] = (counts[key] ?? 0) + 1)
}

function detectionStatus({ update, holderBundleId }: MeetingDetection): string {
  if (!update.isApiSupported) return 'detection_unavailable'
  if (holderBundleId) return 'reader_app_detected'
  if (update.processes.length > 0) return 'no_supported_reader'
  return update.otherProcesses?.length ? 'unrecognized_app_on_mic' : 'no_meeting_app_on_mic'
}

function safeBundleIds(processes: DetectedProcess[]): string[] {
  const ids = processes.map(({ bundleId }) => bundleId).filter((id) => /^[A-Za-z0-9.-]{1,128}$/.test(id))
  return [...new Set(ids)].slice(0, MAX_BUNDLE_IDS)
}
