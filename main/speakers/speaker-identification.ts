/*
 * Keeps the speaker naming of one recording at a time. It holds the flags, decides when a
 * recording begins whether its speakers are named, and then hands what the recorder and the
 * sources report to a SpeakerSession. beginRecording makes the diagnostics and, if nothing stands
 * in the way, the session; the note methods and attribute feed them; endRecording takes both away
 * and sums up. Without a session the calls that need one do nothing, so callers need not ask
 * first. Listeners learn of start, stop and changed flags through events.
 */
import { EventEmitter } from 'node:events'
import { hostPlatform } from '#native/host/host-platform.ts'
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import type { MeetingApp, SpeakerIdentificationConfig } from '#shared/speakers/speaker-identification.ts'
import type { ClockAnchor } from './attribution/recording-clock.ts'
import type { SpokenSegment } from './attribution/speaker-attribution.ts'
import { appEnabled } from './meeting-apps.ts'
import { SpeakerDiagnostics, type ActivationReason, type MeetingDetection } from './speaker-diagnostics.ts'
import type { MeetingAppReaderFactory, SpeakerEventSink } from './speaker-event-sink.ts'
import { log, logEvent } from './speaker-log.ts'
import { SpeakerSession, type SpeakerSummary } from './speaker-session.ts'

/**
 * The config before setConfig is first called and after a reset. It has no selfDisplayName or
 * meetAxConfig, so going back to it drops those too.
 */
const SPEAKER_IDENTIFICATION_CONFIG_OFF = { enabled: false, zoom: false, teams: false, meet: false, meetAx: false }

/**
 * The values are the keys of SpeakerIdentificationEvents. `as const` keeps them literal types,
 * which lets emit check each payload against its event.
 */
export const SPEAKER_IDENTIFICATION_EVENTS = {
  RECORDING_STARTED: 'recording-started',
  RECORDING_STOPPED: 'recording-stopped',
  CONFIG_CHANGED: 'config-changed'
} as const

export interface NamedRecordingEnd {
  meetingId: string | null
  /**
   * The normalized bundle id, or undefined if no such browser was noted.
   */
  browserWithoutReader: string | undefined
  /**
   * True once the extension's sink was written to during the recording, be it with a roster or an
   * identity and no speech at all.
   */
  extensionReported: boolean
}

/** A recording whose speakers aren't named is not told of. */
interface SpeakerIdentificationEvents {
  'recording-started': [{ meetIdentification: boolean; appReaders: boolean; meetHosts: readonly string[] }]
  'recording-stopped': [NamedRecordingEnd]
  'config-changed': [SpeakerIdentificationConfig]
}

/** Names the people who speak on the far side of a call, from what the meeting app's window shows or the browser extension reports. */
export class SpeakerIdentificationService extends EventEmitter<SpeakerIdentificationEvents> {
  /**
   * Handed to the diagnostics and the session as well, so that all of them tell the time by one
   * clock.
   */
  readonly #now: () => number
  #config: SpeakerIdentificationConfig = SPEAKER_IDENTIFICATION_CONFIG_OFF
  /**
   * Passed along at each noteMeetingAppOnMic, so a factory set during a recording can still serve
   * a reader that starts later.
   */
  #readerFactory: MeetingAppReaderFactory | undefined
  /** Every recording has its diagnostics, but only one whose speakers are named has a session. */
  #diagnostics: SpeakerDiagnostics | undefined
  #session: SpeakerSession | undefined

  /**
   * The default asks Date.now afresh at each call instead of keeping the function itself, so a
   * clock that is faked after construction is followed too.
   */
  constructor(now = () => Date.now()) {
    super()
    this.#now = now
  }

  /** Holds from the next recording on. */
  setConfig(config: SpeakerIdentificationConfig): void {
    this.#takeConfig(config)
    const { enabled, zoom, teams, meet, meetAx } = config
    log.info('Speaker identification flags set (enabled=%s zoom=%s teams=%s meet=%s meetAx=%s)', enabled, zoom, teams, meet, meetAx)
  }

  getConfig(): SpeakerIdentificationConfig {
    // A shallow copy: a caller that sets a field on it does not change the service's own config.
    return { ...this.#config }
  }

  resetConfigForSession(): void {
    this.#takeConfig(SPEAKER_IDENTIFICATION_CONFIG_OFF)
  }

  setMeetingAppReaderFactory(factory: MeetingAppReaderFactory): void {
    this.#readerFactory = factory
  }

  isActive(): boolean {
    return this.#session !== undefined
  }

  /**
   * Goes by the config that the session began with and not by #config, so the answer doesn't
   * change in the middle of a recording.
   */
  acceptsMeetEvents(): boolean {
    return this.#session?.config.meet ?? false
  }

  allowsApp(app: MeetingApp): boolean {
    return this.#session !== undefined && appEnabled(this.#session.config, app)
  }

  beginRecording(recording: { identifySpeakersByName: boolean; meetingId?: string | null; recordingSessionId?: string | null }): void {
    // A recording still open is closed first. Its summary is logged and its stop event goes out
    // before the new start event, and the fields are free for the new one.
    this.endRecording()
    const { identifySpeakersByName, meetingId = null, recordingSessionId = null } = recording
    const { enabled, zoom, teams, meet, meetAx } = this.#config
    // Picks out the five switches, so that other fields of the config, such as selfDisplayName,
    // don't get into the diagnostics.
    const flags = { enabled, zoom, teams, meet, meetAx }
    const reason = activationReason(flags, identifySpeakersByName)
    this.#diagnostics = new SpeakerDiagnostics({ meetingId, recordingSessionId, reason, flags, platform: hostPlatform(), now: this.#now })
    // The diagnostics stay without a session: attribute still records its input and endRecording
    // finishes them, but no start or stop event is sent.
    if (reason !== 'enabled') return

    // The session gets its own copy of the config, which is why a later setConfig or reset leaves
    // it as it is.
    this.#session = new SpeakerSession(this.getConfig(), this.#diagnostics, this.#now)
    const { source, invalidReason, hosts } = this.#session.meetAx
    if (meetAx) log.info('Meet Accessibility reader selectors: %s%s', source, invalidReason ? ` (payload ignored: ${invalidReason})` : '')
    log.info('Speaker identification active for this recording')
    // The extension is no app reader: with meet as the one source switched on, appReaders is false
    // while meetIdentification is true.
    const appReaders = zoom || teams || meetAx
    this.emit(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STARTED, { meetIdentification: meet, appReaders, meetHosts: hosts })
  }

  /** Safe to call when none has begun. */
  endRecording(): SpeakerSummary | undefined {
    // Both are taken out of the fields before anything else happens. A listener of the stop event
    // thus finds isActive() false already, and a second call has nothing left to end.
    const [session, diagnostics] = [this.#session, this.#diagnostics]
    this.#session = this.#diagnostics = undefined
    if (!session || !diagnostics) {
      // Diagnostics without a session belong to a recording whose speakers aren't named, which
      // gets neither a summary nor a stop event.
      diagnostics?.finish()
      return undefined
    }
    // Closes the sinks and stops the reader before the summary is logged and sent on.
    const summary = session.end()
    logSummary(diagnostics, summary)
    const { browserWithoutReader, extensionReported } = session
    const meetingId = diagnostics.context.meeting_id
    this.emit(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STOPPED, { meetingId, browserWithoutReader, extensionReported })
    diagnostics.finish({ logFinal: false })
    return summary
  }

  bindRecordingSession(sessionId: string): void {
    this.#diagnostics?.bindRecordingSession(sessionId)
  }

  /**
   * Reaches the diagnostics even when the speakers aren't named, unlike the notes that go to the
   * session.
   */
  noteMeetingDetection(detection: MeetingDetection): void {
    this.#diagnostics?.recordDetection(detection)
  }

  noteCaptureMode(mode: CaptureMode): void {
    this.#session?.captureModes.add(mode)
  }

  /** Ties the recording's clock to the time of day. */
  noteAudioDelivered({ speakerBacklogMs: backlogMs, ...anchor }: ClockAnchor & { speakerBacklogMs?: number }): void {
    this.#session?.clock.anchor(anchor)
    // Compared with undefined because a backlog of 0 is a sample too. It bears the anchor's wall
    // time, not the time of this call.
    if (backlogMs !== undefined) this.#session?.attribution.alignmentStats().sampleBacklog({ backlogMs, nowMs: anchor.wallMs })
  }

  /** The recording's clock has been set for another stream. */
  noteDiscontinuity(): void {
    this.#session?.clock.markDiscontinuity()
  }

  /** The name of the person on the far side who spoke in this span of the recording, if it is known. */
  attribute(segment: SpokenSegment): string | undefined {
    // Recorded before the session is asked, so input is also noted for a recording without one,
    // where the answer is undefined.
    this.#diagnostics?.recordInput(segment)
    return this.#session?.attribution.nameFor(segment)
  }

  noteMeetingAppOnMic(holder: { bundleId: string } | undefined): void {
    // An empty microphone is passed over, which leaves a running reader in place.
    if (holder) this.#session?.noteMeetingAppOnMic(holder.bundleId, this.#readerFactory)
  }

  noteBrowserOnMic(bundleId: string): void {
    this.#session?.noteBrowserOnMic(bundleId)
  }

  /** Where the extension's reports go, if they are wanted now. */
  meetSink(): SpeakerEventSink | undefined {
    // Makes a new sink at each call, but all sinks of a session write to the same timeline. One
    // that is kept beyond the recording drops what it is given.
    return this.acceptsMeetEvents() ? this.#session?.sinkFor('meet-extension') : undefined
  }

  #takeConfig(config: SpeakerIdentificationConfig): void {
    this.#config = { ...config }
    this.emit(SPEAKER_IDENTIFICATION_EVENTS.CONFIG_CHANGED, this.getConfig())
  }
}

/**
 * The first obstacle gives the reason: with enabled and isWanted both false it is
 * 'feature_disabled'. With both true and just meet switched on it is 'enabled'.
 */
function activationReason({ enabled, zoom, teams, meet, meetAx }: SpeakerIdentificationConfig, isWanted: boolean): ActivationReason {
  if (!enabled) return 'feature_disabled'
  if (!isWanted) return 'preference_disabled'
  return zoom || teams || meet || meetAx ? 'enabled' : 'all_sources_disabled'
}

function logSummary(diagnostics: SpeakerDiagnostics, summary: SpeakerSummary): void {
  // The snapshot is spread first, so the fields named below it win if it holds one of the same
  // name.
  logEvent({
    ...diagnostics.snapshot(),
    event: 'speaker-attribution-summary',
    track1_finals: summary.track1Finals,
    named: summary.named,
    named_by_fallback: summary.namedByFallback,
    self_covered: summary.selfCovered,
    blocked_no_self_id: summary.blockedNoSelfId,
    blocked_no_self_tile: summary.blockedNoSelfTile,
    events_zoom: summary.eventsBySource.zoom,
    events_teams: summary.eventsBySource.teams,
    events_meet_extension: summary.eventsBySource['meet-extension'],
    events_meet_ax: summary.eventsBySource['meet-ax'],
    suppressed_by_extension: summary.suppressedByExtension,
    capture_mode: summary.captureMode,
    offset_ms_buckets: summary.offsetBuckets,
    contested_buckets: summary.contestedBuckets,
    speaker_backlog_ms_max: summary.speakerBacklogMsMax,
    speaker_backlog_buckets: summary.speakerBacklogBuckets
  })
}

export const speakerIdentification = new SpeakerIdentificationService()
