import type { SettingsStore } from '#native/settings-store/settings-store.ts'
import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import { logger } from '../log/logger.ts'
import { getIdentity, type Identity } from '../session/stored-session.ts'
import { settings } from '../storage.ts'
import { DEFAULT_NOTIFICATION_PREFERENCES, pickSynced, SYNCED_NOTIFICATION_PREFERENCE_KEYS } from './notification-defaults.ts'
import { parseSyncedEntry, type SyncedPreferencesEntry } from './synced-entry.ts'

const SAVED_KEY = 'preferences.notifications'
const SYNCED_PREFS_KEY_PREFIX = 'preferences.synced.'
/** Set once an account has taken over the switches that were set on this device before any account synced them. */
const LEGACY_CLAIMED_KEY = 'preferences.syncedLegacyClaimed'

const SYNCED_DEFAULTS = pickSynced(DEFAULT_NOTIFICATION_PREFERENCES)

const log = logger.child({ service: 'PreferencesService' })

/**
 * The user's switches. Those that follow the user are kept for each account, in an entry that rules while its scope is
 * active; the scope is the entry's key in the store.
 */
export class PreferencesService {
  readonly #store: () => SettingsStore
  readonly #identity: () => Identity | undefined
  #active: { scope: string; entry: SyncedPreferencesEntry } | undefined

  constructor(store: () => SettingsStore, identity: () => Identity | undefined) {
    this.#store = store
    this.#identity = identity
  }

  getNotificationPreferences(): NotificationPreferences {
    const preferences = { ...DEFAULT_NOTIFICATION_PREFERENCES, ...this.#saved() }
    return this.#active ? { ...preferences, ...SYNCED_DEFAULTS, ...this.#active.entry.values } : preferences
  }

  setNotificationPreferences(patch: Partial<NotificationPreferences>): NotificationPreferences {
    const current = this.getNotificationPreferences()
    const preferences = { ...current, ...patch }
    this.#store().set(SAVED_KEY, preferences)
    if (this.#active) {
      const { scope, entry } = this.#active
      const changed = SYNCED_NOTIFICATION_PREFERENCE_KEYS.filter((key) => preferences[key] !== current[key])
      const dirty = [...new Set([...entry.dirty, ...changed])]
      this.setSyncedPreferencesEntry(scope, { ...entry, values: pickSynced(preferences), dirty })
    }
    log.info('Notification preferences updated: %j', preferences)
    return preferences
  }

  /** Lets the signed-in account's entry rule, and answers its scope; undefined when nobody is signed in. */
  activateSyncedPreferences(): string | undefined {
    const identity = this.#identity()
    const scope = identity && `${SYNCED_PREFS_KEY_PREFIX}${identity.userId}:${identity.orgId}`
    this.#active = scope === undefined ? undefined : { scope, entry: this.#storedEntry(scope) ?? this.#createSyncedEntry(scope) }
    return scope
  }

  deactivateSyncedPreferences(): void {
    this.#active = undefined
  }

  getSyncedPreferencesScope(): string | undefined {
    return this.#active?.scope
  }

  getSyncedPreferencesEntry(scope: string): SyncedPreferencesEntry {
    if (this.#active?.scope === scope) return this.#active.entry
    return this.#storedEntry(scope) ?? { values: {}, dirty: [], seeded: false }
  }

  setSyncedPreferencesEntry(scope: string, entry: SyncedPreferencesEntry): void {
    this.#store().set(scope, entry)
    if (this.#active?.scope !== scope) return
    this.#active = { scope, entry }
    this.#store().set(SAVED_KEY, { ...this.#saved(), ...SYNCED_DEFAULTS, ...entry.values })
  }

  /** Only the first account to sync on a device inherits what was set there before; the others start from the backend. */
  #createSyncedEntry(scope: string): SyncedPreferencesEntry {
    const isClaimed = this.#store().get(LEGACY_CLAIMED_KEY) === true
    const entry: SyncedPreferencesEntry = { values: isClaimed ? {} : pickSynced(this.#saved()), dirty: [], seeded: false }
    this.#store().set(LEGACY_CLAIMED_KEY, true)
    this.#store().set(scope, entry)
    return entry
  }

  #storedEntry(scope: string): SyncedPreferencesEntry | undefined {
    return parseSyncedEntry(this.#store().get(scope))
  }

  #saved(): Partial<NotificationPreferences> {
    return Object(this.#store().get(SAVED_KEY)) as Partial<NotificationPreferences>
  }
}

export const preferencesService = new PreferencesService(settings, getIdentity)
