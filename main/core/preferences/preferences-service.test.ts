/*
 * Follows notification switches through changes of account in a real settings store. Some switches
 * belong to the account and live in an entry named after user and organisation; the others belong
 * to the device and stay the same whoever is signed in. The tests change `identity`, activate the
 * scope and then compare what the service answers with what the store holds.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { SettingsStore } from '#native/settings-store/settings-store.ts'
import { DEFAULT_NOTIFICATION_PREFERENCES } from './notification-defaults.ts'
import { PreferencesService } from './preferences-service.ts'

const ann = { userId: 'ann', orgId: 'acme' }
/**
 * Same organisation as ann, so only the user part keeps their entries apart.
 */
const ben = { userId: 'ben', orgId: 'acme' }
const annScope = 'preferences.synced.ann:acme'

let store: SettingsStore
let identity: typeof ann | undefined
let preferences: PreferencesService
beforeEach(() => {
  // A new file for each test, so no entry or earlier claim carries over.
  store = new SettingsStore(join(mkdtempSync(join(tmpdir(), 'preferences-')), 'settings.json'), {})
  identity = ann
  // Both are passed as functions, so a test can reassign `identity` and the same service sees the
  // new account.
  preferences = new PreferencesService(
    () => store,
    () => identity
  )
})

it('gives the switches set before any sync to the first account, and to no other', () => {
  preferences.setNotificationPreferences({ scheduledMeetings: true, menuBarVisible: false })
  expect(preferences.activateSyncedPreferences()).toBe(annScope)
  expect(preferences.getNotificationPreferences()).toMatchObject({ scheduledMeetings: true, menuBarVisible: false })

  // The second account starts from the default for scheduledMeetings, while menuBarVisible keeps
  // the device's value.
  identity = ben
  preferences.activateSyncedPreferences()
  expect(preferences.getNotificationPreferences()).toMatchObject({ scheduledMeetings: false, menuBarVisible: false })

  identity = undefined
  expect(preferences.activateSyncedPreferences()).toBeUndefined()
  expect(preferences.getSyncedPreferencesScope()).toBeUndefined()
})

it('lets the account’s entry rule over what was saved on the device', () => {
  store.set('preferences.notifications', { meetingDetection: false, floatingWidgetVisible: true })
  // Deliberately malformed: menuBarVisible is no synced switch, dirty is no list and seeded is no
  // boolean. Read back, the entry has lost the first, and the other two have become [] and false.
  store.set(annScope, { values: { preferBotRecording: true, menuBarVisible: false }, dirty: 'all', seeded: 1 })
  preferences.activateSyncedPreferences()
  // The device's meetingDetection: false gives way to the default, because the account's entry has
  // no value for it; floatingWidgetVisible is the device's own and stays.
  const expected = { ...DEFAULT_NOTIFICATION_PREFERENCES, preferBotRecording: true, floatingWidgetVisible: true }
  expect(preferences.getNotificationPreferences()).toEqual(expected)
  expect(preferences.getSyncedPreferencesEntry(annScope)).toEqual({ values: { preferBotRecording: true }, dirty: [], seeded: false })
})

it('marks what has still to be sent, but never a switch of this device alone', () => {
  preferences.activateSyncedPreferences()
  preferences.setNotificationPreferences({ menuBarVisible: false })
  // Activation alone has filled the entry with values, but none of them counts as a change to be
  // sent.
  expect(store.get(annScope)).toMatchObject({ dirty: [], values: { meetingDetection: true, scheduledMeetings: false } })

  preferences.setNotificationPreferences({ meetingDetection: false })
  // Back at its first value, the switch still counts as changed, and is listed once, not twice.
  preferences.setNotificationPreferences({ meetingDetection: true })
  expect(store.get(annScope)).toMatchObject({ dirty: ['meetingDetection'], values: { meetingDetection: true } })

  preferences.setSyncedPreferencesEntry(annScope, { values: { scheduledMeetings: true }, dirty: [], seeded: true })
  // The account's values remain readable after its scope is left: scheduledMeetings is still true,
  // as the entry had it.
  preferences.deactivateSyncedPreferences()
  expect(preferences.getNotificationPreferences()).toMatchObject({ scheduledMeetings: true, menuBarVisible: false })
})
