import { join } from 'node:path'
import { SecureStorage } from '#native/secure-storage/secure-storage.ts'
import { openSettingsStore, type SettingsStore } from '#native/settings-store/settings-store.ts'
import { app } from '#native/shell/app.ts'
import { logger } from './log/logger.ts'

const log = logger.child({ service: 'SettingsStore' })
let encryption: SecureStorage | undefined

/** The app's one settings document. Every module that keeps something goes through this one. */
export function settings(): SettingsStore {
  return namedSettings('settings')
}

/** A document beside it, for what must not go with the user's settings. */
export function namedSettings(name: 'settings' | 'update-settings' | 'dev-settings'): SettingsStore {
  return openSettingsStore(join(app.getPath('userData'), `${name}.json`), {
    onProblem: (message, error) => log.error(`${message}:`, error)
  })
}

/** Encrypts what must not be read outside the app. */
export function secureStorage(): SecureStorage {
  encryption ??= new SecureStorage(app.getPath('userData'))
  return encryption
}
