/*
 * Translates the synced switches between the app's names and the backend's, and carries them there
 * and back. Reading and writing share one request helper, which turns a refusal into an error with
 * its status, so neither goes on with a failed reply. Only the keys of the synced list are read,
 * which keeps foreign fields out of the app.
 */
import { type DesktopApiRequest, fetchDesktopApi } from '../session/fetch-desktop-api.ts'
import {
  DEFAULT_NOTIFICATION_PREFERENCES,
  SYNCED_NOTIFICATION_PREFERENCE_KEYS,
  type SyncedPreferenceKey,
  type SyncedPreferences
} from './notification-defaults.ts'

/** What the backend calls each switch. */
const SERVER_FIELD: Record<SyncedPreferenceKey, string> = {
  meetingDetection: 'detect_meetings',
  scheduledMeetings: 'meeting_reminders',
  quietRecordingWarning: 'quiet_recording_warning',
  preferBotRecording: 'prefer_bot_recording',
  identifySpeakersByName: 'identify_speakers_by_name',
  autoStopNotification: 'auto_stop_notification',
  meetingVideoRecording: 'record_meeting_video'
}

/**
 * Every level may be missing or null, which the reading below takes as no values.
 */
interface UserPreference {
  desktop?: { meeting?: Record<string, unknown> | null } | null
}

/**
 * Carries the status as a number, so that a caller can tell refusals apart without parsing the
 * message.
 */
export class PreferencesSyncApiError extends Error {
  readonly status: number
  readonly operation: 'read' | 'write'

  constructor(operation: 'read' | 'write', status: number) {
    super(`Preferences ${operation} failed: ${status}`)
    this.name = 'PreferencesSyncApiError'
    this.status = status
    this.operation = operation
  }
}

/** The signed-in user's switches as the backend has them; those it has no value for are missing. */
export async function readServerPreferences(): Promise<SyncedPreferences> {
  const reply = await request('read', '/desktop', { method: 'GET' })
  const fields = ((await reply.json()) as UserPreference | null)?.desktop?.meeting ?? {}
  const values: SyncedPreferences = {}
  for (const key of SYNCED_NOTIFICATION_PREFERENCE_KEYS) {
    // Three outcomes: a boolean is taken, null stands for the default, and anything else leaves
    // the key out. So quiet_recording_warning: null gives true, while a missing field gives no
    // entry.
    const value = fields[SERVER_FIELD[key]]
    if (typeof value === 'boolean') values[key] = value
    else if (value === null) values[key] = DEFAULT_NOTIFICATION_PREFERENCES[key]
  }
  return values
}

/** Changes these switches at the backend and no others. */
export async function writeServerPreferences(values: SyncedPreferences): Promise<void> {
  // Only the given switches are sent: {meetingVideoRecording: false} becomes
  // {record_meeting_video: false}. An empty set still sends a request, with an empty object.
  const meeting = Object.fromEntries(Object.entries(values).map(([key, value]) => [SERVER_FIELD[key as SyncedPreferenceKey], value]))
  await request('write', '', { method: 'PATCH', body: { desktop: { meeting } } })
}

async function request(operation: 'read' | 'write', path: string, options: Pick<DesktopApiRequest, 'method' | 'body'>): Promise<Response> {
  const reply = await fetchDesktopApi(`users/user_preference${path}`, { ...options, category: 'preferences' })
  // fetchDesktopApi can hand back a reply with an error status, so it is checked here before its
  // body is used.
  if (!reply.ok) throw new PreferencesSyncApiError(operation, reply.status)
  return reply
}
