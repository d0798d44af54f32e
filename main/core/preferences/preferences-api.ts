import { buildSettings } from '../build-settings.ts'
import { instrumentedFetch } from '../errors/instrumented-fetch.ts'
import { getSession } from '../session/stored-session.ts'
import {
  DEFAULT_NOTIFICATION_PREFERENCES,
  SYNCED_NOTIFICATION_PREFERENCE_KEYS,
  type SyncedPreferenceKey,
  type SyncedPreferences
} from './notification-defaults.ts'

const TIMEOUT_MS = 15_000
const USER_PREFERENCE_PATH = '/api/desktop-bff/api/v1/users/user_preference'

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

interface UserPreference {
  desktop?: { meeting?: Record<string, unknown> | null } | null
}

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
    const value = fields[SERVER_FIELD[key]]
    if (typeof value === 'boolean') values[key] = value
    else if (value === null) values[key] = DEFAULT_NOTIFICATION_PREFERENCES[key]
  }
  return values
}

/** Changes these switches at the backend and no others. */
export async function writeServerPreferences(values: SyncedPreferences): Promise<void> {
  const meeting = Object.fromEntries(Object.entries(values).map(([key, value]) => [SERVER_FIELD[key as SyncedPreferenceKey], value]))
  await request('write', '', { method: 'PATCH', body: JSON.stringify({ desktop: { meeting } }) })
}

async function request(operation: 'read' | 'write', path: string, options: { method: string; body?: string }): Promise<Response> {
  const session = getSession()
  if (!session) throw new Error('No auth session')
  const reply = await instrumentedFetch(`${buildSettings.webappUrl}${USER_PREFERENCE_PATH}${path}`, {
    ...options,
    category: 'preferences',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${session.token}`,
      'x-client-type': 'desktop',
      'x-kiroa-user-id': session.userId,
      'x-kiroa-org-id': session.orgId
    },
    signal: AbortSignal.timeout(TIMEOUT_MS)
  })
  if (!reply.ok) throw new PreferencesSyncApiError(operation, reply.status)
  return reply
}
