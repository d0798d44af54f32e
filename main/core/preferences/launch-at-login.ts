import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { LoginItem } from '#native/shell/login-item.ts'
import type { LaunchAtLoginState } from '#shared/preferences/launch-at-login.ts'
import { APP_ID } from '../identity/app-identity.ts'
import { logger } from '../log/logger.ts'

const UNSUPPORTED: LaunchAtLoginState = { supported: false, enabled: false, requiresApproval: false }

const log = logger.child({ service: 'LoginItem' })

/** Whether macOS opens the app when the user logs in. A run from the sources is nothing to be opened later. */
export class LaunchAtLogin {
  readonly #item: Pick<LoginItem, 'getStatus' | 'setEnabled'> | undefined

  /** Without an item of the system, it is not supported. */
  constructor(item: Pick<LoginItem, 'getStatus' | 'setEnabled'> | undefined) {
    this.#item = item
  }

  async get(): Promise<LaunchAtLoginState> {
    const status = await this.#item?.getStatus()
    return status ? { supported: true, enabled: status === 'enabled', requiresApproval: status === 'requires-approval' } : UNSUPPORTED
  }

  /** Answers what the system has made of it. */
  async set(isEnabled: boolean): Promise<LaunchAtLoginState> {
    if (!this.#item) return UNSUPPORTED
    await this.#item.setEnabled(isEnabled)
    const state = await this.get()
    log.info('Launch at login set to %s; OS reports %j', isEnabled, state)
    return state
  }
}

const isSupported = hostPlatform() === 'darwin' && app.isPackaged

export const launchAtLogin = new LaunchAtLogin(
  isSupported ? new LoginItem(APP_ID, [process.execPath, ...process.argv.slice(1, 2)]) : undefined
)
