/*
 * Runs the sync and the preferences service together against a backend played by plain objects,
 * one for each account. Each test starts with a fresh store, Ann signed in and the sync still off.
 * Every backend call goes through one function that notes it, lets the test interfere by way of
 * `meanwhile`, and then answers. A test can so make a request fail, change a switch or end the
 * session while the request is under way.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SettingsStore } from '#native/settings-store/settings-store.ts'
import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import type { SyncedPreferences } from './notification-defaults.ts'
import { PreferencesService } from './preferences-service.ts'
import { PreferencesSync } from './preferences-sync.ts'

const MINUTE_MS = 60_000

/** The backend's switches of each account, and what was asked of it. */
let accounts: Record<string, SyncedPreferences>
let requests: string[]
/** Runs while a request is under way; it may throw. */
let meanwhile: () => void

let userId: string | undefined
let preferences: PreferencesService
let sync: PreferencesSync
const onChange = vi.fn<(preferences: NotificationPreferences) => void>()

beforeEach(() => {
  // Only the clock is faked. Promises run as usual, and a test moves the time on by hand to make
  // an answer old.
  vi.useFakeTimers({ toFake: ['Date'] })
  onChange.mockClear()
  accounts = { ann: {}, ben: {} }
  requests = []
  meanwhile = () => undefined
  userId = 'ann'
  const store = new SettingsStore(join(mkdtempSync(join(tmpdir(), 'preferences-sync-')), 'settings.json'), {})
  // The identity is asked for when the sync is switched on, so a test changes accounts by setting
  // `userId` between two sessions.
  preferences = new PreferencesService(
    () => store,
    () => (userId === undefined ? undefined : { userId, orgId: 'acme' })
  )
  sync = new PreferencesSync(preferences, {
    read: () => request('read', (account) => ({ ...account })),
    write: (values) => request(`write ${JSON.stringify(values)}`, (account) => void Object.assign(account, values))
  })
  sync.setPreferencesSyncChangeHandler(onChange)
})
afterEach(() => void vi.useRealTimers())

async function request<T>(name: string, answer: (account: SyncedPreferences) => T): Promise<T> {
  // Picked before the wait, so the answer comes from the account that was signed in when the
  // request began.
  const account = accounts[userId!]!
  requests.push(`${userId} ${name}`)
  await Promise.resolve()
  meanwhile()
  return answer(account)
}

it('gives the backend the choices it does not know, and takes those it knows', async () => {
  preferences.setNotificationPreferences({ scheduledMeetings: true, preferBotRecording: true })
  accounts.ann = { meetingDetection: false, preferBotRecording: false }
  await sync.setEnabled(true)
  // The backend had no value for scheduledMeetings, and true differs from the default, so it is
  // sent. It already knew preferBotRecording, so its false replaces the true set here.
  expect(requests).toEqual(['ann read', 'ann write {"scheduledMeetings":true}'])
  expect(preferences.getNotificationPreferences()).toMatchObject({
    scheduledMeetings: true,
    meetingDetection: false,
    preferBotRecording: false
  })
  expect(onChange).toHaveBeenCalledExactlyOnceWith(preferences.getNotificationPreferences())

  // The seeding left nothing marked as changed, so this push ends without a request.
  await sync.push()
  expect(requests).toHaveLength(2)
})

it('keeps a change that could not be sent until it could', async () => {
  await sync.setEnabled(true)
  meanwhile = () => {
    throw new Error('offline')
  }
  preferences.setNotificationPreferences({ meetingDetection: false })
  await sync.push()
  // A pull sends the marked changes before it reads. The write fails again here, so the backend's
  // values are never fetched over the local one.
  await sync.pullNow()
  expect(preferences.getNotificationPreferences().meetingDetection).toBe(false)

  meanwhile = () => undefined
  // The backend now holds the opposite value. The pull writes the waiting false first and then
  // reads, so the local choice wins while scheduledMeetings is taken over.
  accounts.ann = { meetingDetection: true, scheduledMeetings: true }
  await sync.pullNow()
  expect(accounts.ann).toEqual({ meetingDetection: false, scheduledMeetings: true })
  expect(preferences.getNotificationPreferences()).toMatchObject({ meetingDetection: false, scheduledMeetings: true })
})

it('sends a switch again that was changed while it was being sent', async () => {
  await sync.setEnabled(true)
  preferences.setNotificationPreferences({ meetingDetection: false })
  meanwhile = () => {
    // Resets itself first, so that only the first write is disturbed.
    meanwhile = () => undefined
    preferences.setNotificationPreferences({ meetingDetection: true })
  }
  await sync.push()
  // The first push sent false while the switch had become true, so the switch stayed marked and
  // goes out again.
  await sync.push()
  expect(requests.slice(1)).toEqual(['ann write {"meetingDetection":false}', 'ann write {"meetingDetection":true}'])
})

it('asks again on focus only when the last answer is five minutes old', async () => {
  await sync.setEnabled(true)
  vi.setSystemTime(Date.now() + 4 * MINUTE_MS)
  await sync.pullIfStale()
  expect(requests).toHaveLength(1)
  // Four and two minutes make six since the last answer, which is past the limit of five.
  vi.setSystemTime(Date.now() + 2 * MINUTE_MS)
  await sync.pullIfStale()
  expect(requests).toHaveLength(2)
})

it('drops the answer that comes after a sign-out', async () => {
  accounts.ann = { meetingDetection: false }
  meanwhile = () => sync.resetForSession()
  await sync.setEnabled(true)
  expect(preferences.getNotificationPreferences().meetingDetection).toBe(true)
  // No scope is active after the reset, so this run ends before it asks anything.
  await sync.pullNow()
  expect(requests).toHaveLength(1)
  expect(onChange).not.toHaveBeenCalled()
})

it('keeps each account’s changes until it is back', async () => {
  await sync.setEnabled(true)
  preferences.setNotificationPreferences({ meetingDetection: false })
  sync.resetForSession()

  userId = 'ben'
  await sync.setEnabled(true)
  // Ann has already claimed what was set on this device, so Ben's entry starts empty and the
  // default true shows, not Ann's false.
  expect(preferences.getNotificationPreferences().meetingDetection).toBe(true)
  sync.resetForSession()

  userId = 'ann'
  // Ann's stored entry is already seeded and still carries the mark, so her change is written
  // before the pull.
  await sync.setEnabled(true)
  expect(accounts).toEqual({ ann: { meetingDetection: false }, ben: {} })
})
