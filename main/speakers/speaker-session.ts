/*
 * Holds what is known of one recording's speakers: a timeline, a roster solver and a clock, which
 * the attribution draws on to name a segment. Sources write through the sinks of sinkFor, and
 * #admits decides about each write: after end() it refuses all, and it refuses the accessibility
 * reader while the extension has lately reported. noteMeetingAppOnMic keeps track of one app
 * reader at a time and gives it such a sink. end() closes the sinks, stops the reader and returns
 * the counts.
 */
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import { resolveMeetAxConfig, type MeetAxConfig } from '#shared/speakers/meet-ax-config.ts'
import type { MeetingApp, SpeakerIdentificationConfig, SpeakerSource } from '#shared/speakers/speaker-identification.ts'
import { SpeakerTimeline } from '#shared/speakers/speaker-timeline.ts'
import { normalizeBundleId } from '../meetings/apps/macos-meeting-apps.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { IS_SOURCE_MODE } from '../core/identity/app-identity.ts'
import { RecordingClock } from './attribution/recording-clock.ts'
import { RosterSolver } from './attribution/roster-solver.ts'
import { SpeakerAttribution, type AttributionLine } from './attribution/speaker-attribution.ts'
import { appEnabled, extensionBrowserName, meetingAppForBundleId, speakerSourceForApp } from './meeting-apps.ts'
import { logAttributionLine, type SpeakerDiagnostics } from './speaker-diagnostics.ts'
import type { MeetingAppReaderFactory, SpeakerEventSink } from './speaker-event-sink.ts'
import { log } from './speaker-log.ts'

/** How long somebody has been talking before a source shows it. */
const DETECTION_LAG_MS: Record<SpeakerSource, number> = { zoom: 500, teams: 500, 'meet-ax': 500, 'meet-extension': 300 }
/**
 * The limit itself still counts as live: after an extension event at 5000 ms the accessibility
 * reader is refused up to 15000 ms and admitted again from 15001 ms.
 */
const EXTENSION_LIVE_MS = 10_000

/** All that is known of the speakers of one recording, and the reader that adds to it. */
export class SpeakerSession {
  readonly config: SpeakerIdentificationConfig
  readonly meetAx: MeetAxConfig
  readonly clock = new RecordingClock()
  readonly attribution: SpeakerAttribution
  readonly captureModes = new Set<CaptureMode>()
  readonly #diagnostics: SpeakerDiagnostics
  readonly #now: () => number
  readonly #timeline: SpeakerTimeline
  readonly #solver = new RosterSolver()
  /**
   * Counts what takesEvent lets through. Rosters and identities pass by it and are not counted.
   */
  readonly #eventsBySource: Record<SpeakerSource, number> = { zoom: 0, teams: 0, 'meet-extension': 0, 'meet-ax': 0 }
  #appReader: { app: MeetingApp; handle: { stop(): void } } | undefined
  #browserWithoutReader: string | undefined
  #selfTileSeen = false
  /**
   * Undefined until the extension's sink is first written to. Both extensionReported and
   * #extensionLive go by it.
   */
  #lastExtensionEventAtMs: number | undefined
  #suppressedByExtension = 0
  #extensionLiveLogged = false
  #ended = false

  constructor(config: SpeakerIdentificationConfig, diagnostics: SpeakerDiagnostics, now: () => number) {
    this.config = config
    this.meetAx = resolveMeetAxConfig(config.meetAxConfig)
    this.#diagnostics = diagnostics
    this.#now = now
    this.#timeline = new SpeakerTimeline(now)
    // Done before there is any sink, so a display name from the config is in the timeline ahead of
    // the first event.
    this.#timeline.setSelf({ displayName: config.selfDisplayName })
    const onLine = (line: AttributionLine) => {
      diagnostics.recordAttribution(line)
      if (IS_SOURCE_MODE) logAttributionLine(line)
    }
    this.attribution = new SpeakerAttribution({ timeline: this.#timeline, solver: this.#solver, clock: this.clock, onLine })
  }

  /** The first browser that held the microphone and could only have been read by the extension. */
  get browserWithoutReader(): string | undefined {
    return this.#browserWithoutReader
  }

  get extensionReported(): boolean {
    return this.#lastExtensionEventAtMs !== undefined
  }

  /** Has the app read that holds the microphone. A reader is only stopped for another one: a muted app may let the microphone go. */
  noteMeetingAppOnMic(bundleId: string, factory: MeetingAppReaderFactory | undefined): void {
    const app = meetingAppForBundleId(bundleId, this.meetAx.hosts)
    // The app that is being read already keeps its reader, so repeated calls don't restart it.
    if (!app || this.#appReader?.app === app) return
    const source = speakerSourceForApp(app)
    // This way out and the next come before #stopAppReader, so a reader of another app goes on
    // running.
    if (!appEnabled(this.config, app)) return this.#diagnostics.setReaderStatus(source, 'source_disabled')
    if (app === 'meet' && this.#extensionLive()) return this.#leaveMeetToExtension()
    // The old reader is told to stop before the factory is asked for a new one. If there is no
    // factory or it returns nothing, #appReader stays empty and the next call tries again.
    this.#stopAppReader()
    if (!factory) return this.#diagnostics.setReaderStatus(source, 'factory_unavailable')
    const handle = factory({ app, sink: this.sinkFor(source), meetAx: this.meetAx })
    if (handle) this.#appReader = { app, handle }
  }

  noteBrowserOnMic(bundleId: string): void {
    const browser = normalizeBundleId(bundleId)
    // The hosts are compared with the normalized id. With meetAx switched off even a listed
    // browser counts as one that can't be read.
    const canBeRead = this.config.meetAx && this.meetAx.hosts.includes(browser)
    if (extensionBrowserName(browser) && !canBeRead) this.#browserWithoutReader ??= browser
  }

  sinkFor(source: SpeakerSource): SpeakerEventSink {
    const [timeline, diagnostics] = [this.#timeline, this.#diagnostics]
    // Admits and counts an event, or turns it away. It asks #admits once, as for the extension the
    // asking also stamps the time.
    const takesEvent = (kind: 'remote' | 'self' | 'clear'): boolean => {
      if (!this.#admits(source)) {
        // Before the end just 'meet-ax' can be refused, so this counts the events that gave way to
        // the extension. Refusals after the end are left out.
        if (!this.#ended) this.#suppressedByExtension += 1
        return false
      }
      this.#eventsBySource[source] += 1
      diagnostics.recordSourceEvent(source, kind)
      return true
    }
    return {
      diagnostics,
      source,
      observe: (observation) => {
        const { participantId, participantName: name } = observation
        // Self is tested first, so the user's own turn is 'self' even without a name. For others a
        // name of blanks trims to nothing and counts as 'clear', though the observation still goes
        // to the timeline.
        const kind = timeline.isSelf({ participantId, name }) ? 'self' : name?.trim() ? 'remote' : 'clear'
        if (takesEvent(kind)) timeline.observe({ ...observation, source, detectionLagMs: DETECTION_LAG_MS[source] })
      },
      observeSelf: (eventTimeMs) => takesEvent('self') && timeline.observeSelf({ source, eventTimeMs }),
      clear: (eventTimeMs) => takesEvent('clear') && timeline.clear({ source, eventTimeMs }),
      // Asks #admits directly, so an identity isn't counted as an event, yet one from the
      // extension still marks it as live.
      setSelf: (identity) => this.#admits(source) && timeline.setSelf(identity),
      confirmSelfTile: () => this.#admits(source) && timeline.confirmSelfTile(),
      updateRoster: ({ selfTileSeen, ...seen }) => {
        if (!this.#admits(source)) return
        // Stays true once seen: a later roster without the user's tile, from whichever source,
        // doesn't undo it.
        this.#selfTileSeen ||= selfTileSeen
        const reading = { ...seen, selfKnown: this.#selfTileSeen || timeline.hasSelfIdentity() }
        diagnostics.recordRoster(source, reading)
        this.#solver.update(reading)
      },
      isSelf: (person) => timeline.isSelf(person)
    }
  }

  /** Answers how it went. What its sinks are given from now on is dropped. */
  end() {
    // Set before the reader is stopped, so that whatever it still reports while stopping is
    // refused.
    this.#ended = true
    this.#stopAppReader()
    // A set keeps the order of insertion. No mode gives 'unknown', one gives itself, and two or
    // more give 'mixed'.
    const [mode = 'unknown', otherMode] = this.captureModes
    return {
      ...this.attribution.snapshot(),
      suppressedByExtension: this.#suppressedByExtension,
      eventsBySource: { ...this.#eventsBySource },
      captureMode: otherMode ? 'mixed' : mode,
      ...this.attribution.alignmentSnapshot()
    }
  }

  /** Two sources on one call would cut each other's turns to pieces, and the extension is the better one. */
  #admits(source: SpeakerSource): boolean {
    // Checked before the time is stamped, because the service reads extensionReported after end()
    // and a late event must not change it.
    if (this.#ended) return false
    if (source === 'meet-extension') this.#lastExtensionEventAtMs = this.#now()
    return source !== 'meet-ax' || !this.#extensionLive()
  }

  #extensionLive(): boolean {
    // Without an event the difference is Infinity, which is above the limit, so the answer is
    // false.
    return this.#now() - (this.#lastExtensionEventAtMs ?? -Infinity) <= EXTENSION_LIVE_MS
  }

  #leaveMeetToExtension(): void {
    this.#diagnostics.setReaderStatus('meet-ax', 'extension_active')
    // The status is set at each attempt, but the log line is written once in a session.
    if (this.#extensionLiveLogged) return
    this.#extensionLiveLogged = true
    log.child(this.#diagnostics.context).info('Meet Accessibility reader not started: the extension is reporting this call')
  }

  #stopAppReader(): void {
    const reader = this.#appReader
    // Cleared before stop() is tried, so a reader whose stop throws isn't taken for a running one.
    // The error is logged and not passed on, which lets a new reader start or end() finish.
    this.#appReader = undefined
    try {
      reader?.handle.stop()
    } catch (error) {
      log.warn('Stopping the %s reader failed: %s', reader?.app, messageOf(error, String(error)))
    }
  }
}

export type SpeakerSummary = ReturnType<SpeakerSession['end']>
