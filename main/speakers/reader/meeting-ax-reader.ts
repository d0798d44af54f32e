/*
 * Runs a worker process that reads one meeting app's window, and feeds its rosters to the speaker
 * sink. Messages of the current worker are checked, then applied and counted; an exit or a failed
 * start leads to a restart after a delay, until too many fall within one window. `#worker` decides
 * whose events count: replacing or clearing it silences the earlier process. `stop` is final,
 * whether it comes from outside or from the reader giving up.
 */
import type { UtilityProcess } from '#native/utility-process/utility-process.ts'
import type { MeetAxPayload } from '#shared/speakers/meet-ax-config.ts'
import {
  armedHostKey,
  isMeetingAxWorkerMessage,
  type ArmedHost,
  type MeetingAxStopMessage,
  type MeetingAxWorkerMessage
} from '#shared/speakers/meeting-ax-messages.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { messageOf } from '../../core/errors/message-of.ts'
import { logger, type Logger } from '../../core/log/logger.ts'
import type { ReaderStatus } from '../speaker-diagnostics.ts'
import type { MeetingAppReaderFactory, SpeakerEventSink } from '../speaker-event-sink.ts'
import { logEvent } from '../speaker-log.ts'
import { applyRoster } from './apply-roster.ts'
import { ReaderHealth } from './reader-health.ts'

const MAX_RESTARTS = 5
const RESTART_WINDOW_MS = 30_000
const RESTART_DELAY_MS = 1000
const HEALTH_INTERVAL_MS = 30_000
const STOP_GRACE_MS = 2000

type Spawn = (app: MeetingApp, meetAxPayload: MeetAxPayload | null) => UtilityProcess

interface ReaderOptions {
  app: MeetingApp
  sink: SpeakerEventSink
  spawn: Spawn
  meetAxPayload: MeetAxPayload | null
}

/**
 * Access is checked each time a reader is asked for. Without it the caller gets null, the reason
 * stands in the diagnostics, and no process is started.
 */
export function createMeetingAxReaderFactory(system: { isAccessibilityTrusted: () => boolean; spawn: Spawn }): MeetingAppReaderFactory {
  return ({ app, sink, meetAx }) => {
    if (system.isAccessibilityTrusted()) {
      return new MeetingAxReader({ app, sink, spawn: system.spawn, meetAxPayload: app === 'meet' ? meetAx.payload : null })
    }
    sink.diagnostics.setReaderStatus(sink.source, 'accessibility_not_granted')
    logFor(sink).info('%s reader skipped: Accessibility access not granted', app)
    return null
  }
}

/** Keeps the process running that reads one meeting app's window, and passes on what it sees. Starts at once. */
class MeetingAxReader {
  readonly #options: ReaderOptions
  readonly #health = new ReaderHealth()
  readonly #healthTimer: NodeJS.Timeout
  /** What any of its workers has armed, for the last one to restore. */
  readonly #armed = new Map<string, ArmedHost>()
  #worker: UtilityProcess | undefined
  #restartTimes: number[] = []
  #restartTimer: NodeJS.Timeout | undefined
  #malformedLogged = false
  #stopped = false

  constructor(options: ReaderOptions) {
    this.#options = options
    this.#setStatus('starting')
    this.#healthTimer = setInterval(() => this.#logHealth(), HEALTH_INTERVAL_MS)
    this.#spawn()
  }

  stop(): void {
    // The reader may have stopped itself already, after 'unavailable' or too many restarts, so a
    // second call must change nothing.
    if (this.#stopped) return
    this.#stopped = true
    const { app, sink } = this.#options
    sink.diagnostics.stopReader(sink.source)
    clearTimeout(this.#restartTimer)
    clearInterval(this.#healthTimer)
    this.#logHealth()
    const worker = this.#worker
    // Cleared before the process ends, so that its exit is not taken for a crash and answered with
    // a restart.
    this.#worker = undefined
    if (worker && app === 'meet') this.#letRestore(worker)
    else worker?.kill()
  }

  get #log(): Logger {
    return logFor(this.#options.sink)
  }

  #spawn(): void {
    const { app, spawn, meetAxPayload } = this.#options
    try {
      this.#follow(spawn(app, meetAxPayload))
    } catch (error) {
      // A process that cannot be started counts against the same limit as one that exits.
      this.#setStatus('start_failed')
      this.#log.warn('%s reader failed to start: %s', app, messageOf(error, String(error)))
      this.#scheduleRestart()
    }
  }

  #follow(worker: UtilityProcess): void {
    this.#worker = worker
    this.#setStatus('started')
    worker.on('message', (message) => this.#worker === worker && isMeetingAxWorkerMessage(message) && this.#tryToTake(message))
    worker.on('exit', (code) => {
      if (this.#worker !== worker) return
      this.#worker = undefined
      this.#setStatus('exited')
      this.#log.warn('%s reader exited (code=%s)', this.#options.app, code)
      this.#scheduleRestart()
    })
  }

  #scheduleRestart(): void {
    const now = Date.now()
    // The window slides: exits at 0, 2, 4, 6 and 8 s each get a restart, and one at 10 s finds
    // five on record and ends the reader. An exit 31 s after the last one starts from an empty
    // list.
    this.#restartTimes = this.#restartTimes.filter((time) => now - time <= RESTART_WINDOW_MS)
    if (this.#restartTimes.length >= MAX_RESTARTS) {
      this.#setStatus('restart_exhausted')
      this.#log.error('%s reader gave up after %d restarts in %d ms', this.#options.app, MAX_RESTARTS, RESTART_WINDOW_MS)
      return this.stop()
    }
    this.#restartTimes.push(now)
    this.#restartTimer = setTimeout(() => this.#spawn(), RESTART_DELAY_MS)
  }

  /** A malformed roster costs one reading, never the recording. */
  #tryToTake(message: MeetingAxWorkerMessage): void {
    try {
      this.#take(message)
    } catch (error) {
      // The flag belongs to the reader and not to a worker, so a restart does not bring the
      // warning back.
      if (!this.#malformedLogged) this.#log.warn('%s reader sent a malformed message: %s', this.#options.app, messageOf(error, 'unknown'))
      this.#malformedLogged = true
    }
  }

  #take(message: MeetingAxWorkerMessage): void {
    if (message.type === 'unavailable') {
      this.#setStatus('unavailable')
      this.#log.warn('%s reader unavailable in this build; giving up for this recording', this.#options.app)
      // No restart follows, because `stop` lets go of the worker and its exit then goes unheeded.
      return this.stop()
    }
    if (message.type === 'armed') {
      const { bundleId, attribute } = message
      // The map outlives a crashed worker, so its successor can be told to restore what it never
      // armed itself. Arming the same host again replaces the entry.
      this.#armed.set(armedHostKey(message), { bundleId, attribute })
      return this.#health.noteArmed(attribute)
    }
    // Counted before the roster is applied, so a roster that throws is still a pass but never
    // reaches `noteRoster`.
    this.#health.notePass(message.meet)
    if (message.type === 'blind') this.#health.noteBlind(message.reason)
    else this.#health.noteRoster(message.roster, applyRoster({ roster: message.roster, sink: this.#options.sink }))
  }

  /**
   * Restoring happens in the worker, so it is given time to finish: it is killed after 2 s unless
   * it exits first, and at once if the message cannot be posted.
   */
  #letRestore(worker: UtilityProcess): void {
    const lastResort = setTimeout(() => worker.kill(), STOP_GRACE_MS)
    worker.once('exit', () => clearTimeout(lastResort))
    try {
      worker.postMessage({ type: 'stop', restore: [...this.#armed.values()] } satisfies MeetingAxStopMessage)
    } catch {
      clearTimeout(lastResort)
      worker.kill()
    }
  }

  #setStatus(status: ReaderStatus): void {
    const { diagnostics, source } = this.#options.sink
    diagnostics.setReaderStatus(source, status)
  }

  #logHealth(): void {
    const { diagnostics, source } = this.#options.sink
    logEvent({ ...diagnostics.context, ...this.#health.line(source) }, this.#log)
  }
}

function logFor({ diagnostics }: SpeakerEventSink): Logger {
  return logger.child({ service: 'MeetingAxSource', ...diagnostics.context })
}
