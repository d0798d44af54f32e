import { hearSoundEvents } from '#native/audio/sound-events.ts'
import { isAudioHelperInstalled, queryAudioHelper } from '../../core/sound/audio-helper.ts'
import { logger } from '../../core/log/logger.ts'

const log = logger.child({ service: 'WinMeetingDetector' })

/** What happens before that may go unheard. */
const LISTENING_BEGINS_WITHIN_MS = 10_000
/** In case that news got lost. */
const ANSWER_LIFETIME_MS = 5 * 60_000

let hasWarned = false

/**
 * Who holds a microphone, for those who ask all day. Each question starts a program. On Linux that is spared while the sound
 * server has no news of anything that is recorded, since the last answer still holds then.
 */
export class MicrophoneApps {
  #answer: { apps: string[]; at: number } | undefined
  #hasNews = false
  #listening: { since: number; stop: () => void } | undefined

  /** Undefined when it can't be found out. To be called again only after the answer. */
  async read(): Promise<string[] | undefined> {
    if (this.#answer && Date.now() - this.#answer.at < ANSWER_LIFETIME_MS) return this.#answer.apps
    if (process.platform === 'linux' && !this.#listening) this.#listen()
    const canHear = this.#listening !== undefined && Date.now() - this.#listening.since >= LISTENING_BEGINS_WITHIN_MS
    this.#hasNews = false
    const apps = await micAppsFromAudioEngine()
    this.#answer = apps && canHear && !this.#hasNews ? { apps, at: Date.now() } : undefined
    return apps
  }

  stop(): void {
    this.#listening?.stop()
  }

  #listen(): void {
    const onNews = () => {
      this.#hasNews = true
      this.#answer = undefined
    }
    const onEnd = () => {
      this.#listening = undefined
      onNews()
    }
    this.#listening = { since: Date.now(), stop: hearSoundEvents(['source-output'], onNews, onEnd) }
  }
}

/** The names of the programs that hold a microphone, by the system's audio engine; undefined when it can't be asked. */
export async function micAppsFromAudioEngine(): Promise<string[] | undefined> {
  if (!isAudioHelperInstalled()) return undefined
  try {
    return parseCaptureApps(await queryAudioHelper('--query-capture'))
  } catch (error) {
    if (!hasWarned) log.warn('Mic query failed, falling back to the registry: %s', error)
    hasWarned = true
    return undefined
  }
}

function parseCaptureApps(answer: unknown): string[] {
  const { captureApps } = Object(answer) as { captureApps?: unknown }
  if (!Array.isArray(captureApps)) throw new Error('--query-capture printed no captureApps')
  return captureApps.filter((name) => typeof name === 'string').map((name) => name.toLowerCase())
}
