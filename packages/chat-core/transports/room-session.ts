import type { RoomConnection } from '../room/room-connection.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'
import type { RoomTransportOptions } from './transport-options.ts'

const MAX_AUTH_RECOVERY_ATTEMPTS = 3
const AUTH_RECOVERY_BASE_DELAY_MS = 500
const AUTH_RECOVERY_MAX_DELAY_MS = 5000
const PROACTIVE_REFRESH_INTERVAL_MS = 5 * 60_000

/** The credential of a room's socket: renewed before it runs out, and after it has. */
export class RoomSession {
  readonly #options: RoomTransportOptions
  readonly #connection: RoomConnection
  readonly #log: ChatTransportLogger
  /** A refreshed credential counts until the owner's own is no longer the one that it replaced. */
  #liveAuthToken: { token: string; replaces: string } | undefined
  #proactiveRefreshTimer: ReturnType<typeof setInterval> | undefined
  /** Since the last chunk that came. */
  #authRecoveryAttempts = 0
  authRecoveryInFlight = false

  constructor(options: RoomTransportOptions, connection: RoomConnection, log: ChatTransportLogger) {
    this.#options = options
    this.#connection = connection
    this.#log = log
  }

  get token(): string {
    const own = this.#options.getAuthToken()
    return this.#liveAuthToken?.replaces === own ? this.#liveAuthToken.token : own
  }

  /** Waits for a first credential that is on its way. */
  async require(): Promise<void> {
    if (!this.token) await this.#refresh()
    if (!this.token) throw new Error('No auth token available')
  }

  startProactiveTokenRefresh(): void {
    if (this.#options.refreshAuthToken)
      this.#proactiveRefreshTimer ??= setInterval(() => this.proactiveTokenRefresh(), PROACTIVE_REFRESH_INTERVAL_MS)
  }

  /** Pushes a fresh credential into the open socket. */
  proactiveTokenRefresh(): void {
    if (!this.#connection.isOpen) return
    // A refresh never rejects.
    void this.#refresh().then((sessionCookie) => {
      if (sessionCookie && this.#connection.send({ type: 'session:refresh', sessionCookie }))
        this.#log.info('Proactive token refresh pushed')
    })
  }

  confirm(): void {
    this.#authRecoveryAttempts = 0
  }

  close(): void {
    clearInterval(this.#proactiveRefreshTimer)
    this.#proactiveRefreshTimer = undefined
    this.confirm()
  }

  /** Dials the room again with a fresh credential, for as long as that is needed. Answers false when it has to give up; never rejects. */
  async recover(roomId: string, isNeeded: () => boolean): Promise<boolean> {
    this.#connection.teardownSocket()
    if (!this.#options.refreshAuthToken || ++this.#authRecoveryAttempts > MAX_AUTH_RECOVERY_ATTEMPTS) return false
    for (let attempt = 1; attempt <= MAX_AUTH_RECOVERY_ATTEMPTS; attempt++) {
      this.authRecoveryInFlight = true
      if (attempt > 1) await pause(Math.min(AUTH_RECOVERY_BASE_DELAY_MS * 2 ** (attempt - 2), AUTH_RECOVERY_MAX_DELAY_MS))
      this.#log.info('Auth token expired — refreshing', { attempt })
      const token = isNeeded() && (await this.#refresh())
      this.authRecoveryInFlight = false
      if (!isNeeded()) return true
      if (!token) continue
      try {
        await this.#connection.connectWebSocket(roomId)
        this.#log.info('Resent request after auth refresh')
        return true
      } catch (error) {
        this.#log.error('Auth recovery reconnect failed', { error: (error as Error).message })
      }
    }
    return !isNeeded()
  }

  async #refresh(): Promise<string | undefined> {
    try {
      const token = await this.#options.refreshAuthToken?.()
      if (token) this.#liveAuthToken = { token, replaces: this.#options.getAuthToken() }
      return token || undefined
    } catch {
      return undefined
    }
  }
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms))
}
