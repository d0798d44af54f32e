import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import { messageOf } from '../errors/message-of.ts'
import { logger } from '../log/logger.ts'
import {
  DEFAULT_NOTIFICATION_PREFERENCES,
  SYNCED_NOTIFICATION_PREFERENCE_KEYS,
  type SyncedPreferenceKey,
  type SyncedPreferences
} from './notification-defaults.ts'
import { readServerPreferences, writeServerPreferences } from './preferences-api.ts'
import { preferencesService, type PreferencesService } from './preferences-service.ts'
import type { SyncedPreferencesEntry } from './synced-entry.ts'

const PULL_MIN_INTERVAL_MS = 5 * 60_000

const log = logger.child({ service: 'PreferencesSync' })

type ChangeHandler = (preferences: NotificationPreferences) => void

/** The backend's side of the synced switches, for the account that is signed in at the moment. */
interface PreferencesServer {
  read(): Promise<SyncedPreferences>
  write(values: SyncedPreferences): Promise<void>
}

/**
 * Keeps the synced switches the same here and at the backend. What was changed on this device stays marked until the backend
 * has taken it, so a failed request loses nothing. One run follows another, and each gives up as soon as the account it
 * was started for is no longer the one that syncs.
 */
export class PreferencesSync {
  readonly #preferences: PreferencesService
  readonly #server: PreferencesServer
  #onChange: ChangeHandler = () => {}
  #isEnabled = false
  #lastPullAt = -Infinity
  #queue: Promise<void> = Promise.resolve()

  constructor(preferences: PreferencesService, server: PreferencesServer) {
    this.#preferences = preferences
    this.#server = server
  }

  /** Names who hears of the preferences that the sync, and not the user, has changed. */
  setPreferencesSyncChangeHandler(handler: ChangeHandler): void {
    this.#onChange = handler
  }

  /** Settles when what this has set going is done; so do the other operations. */
  setEnabled(isEnabled: boolean): Promise<void> {
    if (isEnabled === this.#isEnabled) return this.#queue
    const before = this.#preferences.getNotificationPreferences()
    if (isEnabled) this.#isEnabled = this.#preferences.activateSyncedPreferences() !== undefined
    else this.resetForSession()
    this.#announceChangeSince(before)
    return this.pullNow()
  }

  /** Sends what was changed on this device. */
  push(): Promise<void> {
    return this.#enqueue(false)
  }

  pullNow(): Promise<void> {
    return this.#enqueue(true)
  }

  pullIfStale(): Promise<void> {
    return Date.now() - this.#lastPullAt < PULL_MIN_INTERVAL_MS ? this.#queue : this.pullNow()
  }

  /** Ends the sync with the session; the page switches it on again for the next one. */
  resetForSession(): void {
    this.#isEnabled = false
    this.#lastPullAt = -Infinity
    this.#preferences.deactivateSyncedPreferences()
  }

  #isCurrent(scope: string): boolean {
    return this.#isEnabled && this.#preferences.getSyncedPreferencesScope() === scope
  }

  #enqueue(withPull: boolean): Promise<void> {
    this.#queue = this.#queue
      .then(() => this.#run(withPull))
      .catch((error: unknown) => log.warn('Preferences sync failed: %s', messageOf(error, String(error))))
    return this.#queue
  }

  async #run(withPull: boolean): Promise<void> {
    const scope = this.#preferences.getSyncedPreferencesScope()
    if (scope === undefined || !this.#isCurrent(scope)) return
    if (this.#preferences.getSyncedPreferencesEntry(scope).seeded) {
      await this.#flush(scope)
      if (!withPull || !this.#isCurrent(scope)) return
    }
    await this.#pull(scope)
  }

  async #flush(scope: string): Promise<void> {
    const entry = this.#preferences.getSyncedPreferencesEntry(scope)
    if (entry.dirty.length === 0) return
    const sent = valuesOf(entry, entry.dirty)
    await this.#server.write(sent)
    if (!this.#isCurrent(scope)) return
    const latest = this.#preferences.getSyncedPreferencesEntry(scope)
    // A switch that was changed again in the meantime has still to be sent.
    const dirty = latest.dirty.filter((key) => valueOf(latest, key) !== sent[key])
    this.#preferences.setSyncedPreferencesEntry(scope, { ...latest, dirty })
  }

  async #pull(scope: string): Promise<void> {
    const server = await this.#server.read()
    if (!this.#isCurrent(scope)) return
    this.#lastPullAt = Date.now()
    if (!this.#preferences.getSyncedPreferencesEntry(scope).seeded) {
      Object.assign(server, await this.#seed(scope, server))
      if (!this.#isCurrent(scope)) return
    }
    const entry = this.#preferences.getSyncedPreferencesEntry(scope)
    const local = valuesOf(entry, entry.dirty)
    const before = this.#preferences.getNotificationPreferences()
    this.#preferences.setSyncedPreferencesEntry(scope, { ...entry, values: { ...server, ...local } })
    this.#announceChangeSince(before)
  }

  /** Gives the backend the choices made on this device that it has no value for. Answers what it has taken. */
  async #seed(scope: string, server: SyncedPreferences): Promise<SyncedPreferences> {
    const entry = this.#preferences.getSyncedPreferencesEntry(scope)
    const unknownChoices = SYNCED_NOTIFICATION_PREFERENCE_KEYS.filter(
      (key) => server[key] === undefined && valueOf(entry, key) !== DEFAULT_NOTIFICATION_PREFERENCES[key]
    )
    const dirty = [...new Set([...entry.dirty, ...unknownChoices])]
    this.#preferences.setSyncedPreferencesEntry(scope, { ...entry, dirty, seeded: true })
    await this.#flush(scope)
    const latest = this.#preferences.getSyncedPreferencesEntry(scope)
    return valuesOf(
      latest,
      dirty.filter((key) => !latest.dirty.includes(key))
    )
  }

  #announceChangeSince(before: NotificationPreferences): void {
    const preferences = this.#preferences.getNotificationPreferences()
    if (SYNCED_NOTIFICATION_PREFERENCE_KEYS.some((key) => preferences[key] !== before[key])) this.#onChange(preferences)
  }
}

function valueOf(entry: SyncedPreferencesEntry, key: SyncedPreferenceKey): boolean {
  return entry.values[key] ?? DEFAULT_NOTIFICATION_PREFERENCES[key]
}

function valuesOf(entry: SyncedPreferencesEntry, keys: readonly SyncedPreferenceKey[]): SyncedPreferences {
  return Object.fromEntries(keys.map((key) => [key, valueOf(entry, key)]))
}

export const preferencesSync = new PreferencesSync(preferencesService, { read: readServerPreferences, write: writeServerPreferences })
