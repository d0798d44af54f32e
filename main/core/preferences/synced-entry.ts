import {
  pickSynced,
  SYNCED_NOTIFICATION_PREFERENCE_KEYS,
  type SyncedPreferenceKey,
  type SyncedPreferences
} from './notification-defaults.ts'

/** The synced switches of one user in one organisation, as this device knows them. */
export interface SyncedPreferencesEntry {
  values: SyncedPreferences
  /** Changed on this device and not yet accepted by the backend. */
  dirty: SyncedPreferenceKey[]
  /** Whether device and backend have been compared for the first time. */
  seeded: boolean
}

/** Reads a stored entry; undefined when there is none. What does not belong into one is left out. */
export function parseSyncedEntry(stored: unknown): SyncedPreferencesEntry | undefined {
  if (typeof stored !== 'object' || stored === null) return undefined
  const { values, dirty, seeded } = stored as Record<string, unknown>
  return {
    values: pickSynced(Object(values)),
    dirty: Array.isArray(dirty) ? SYNCED_NOTIFICATION_PREFERENCE_KEYS.filter((key) => dirty.includes(key)) : [],
    seeded: seeded === true
  }
}
