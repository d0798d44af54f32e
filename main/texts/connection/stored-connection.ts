import { getIdentity } from '../../core/session/stored-session.ts'
import { settings } from '../../core/storage.ts'
import { isSignedInAccount } from '../account.ts'
import { disconnectConnection, registerConnection } from './connection-api.ts'
import { logFailure } from './connection-log.ts'
import { DEVICE_ID_STORE_KEY, resolveDeviceId } from './device-id.ts'
import { recordSyncCarryOver } from './sync-consent.ts'

const CONNECTION_ID_KEY = 'imessage.connection_id'
const OWNER_KEY = 'imessage.connection_owner'
const AUTO_RESUME_KEY = 'imessage.auto_resume'

/** The connection that the signed-in account has registered on this Mac. Another account's is none of its business. */
export function getStoredConnectionId(): string | undefined {
  const connectionId = settings().get(CONNECTION_ID_KEY)
  return typeof connectionId === 'string' && isSignedInAccount(settings().get(OWNER_KEY)) ? connectionId : undefined
}

export function forgetStoredConnection(): void {
  settings().delete(CONNECTION_ID_KEY)
}

export function storeAutoResume(isWanted: boolean): void {
  settings().set(AUTO_RESUME_KEY, isWanted)
}

/** Whether the signed-in account has left this Mac connected, or waiting for another one. */
export function mayResume(): boolean {
  return settings().get(AUTO_RESUME_KEY) === true && getStoredConnectionId() !== undefined
}

/** The stored connection while it is this account's and this device's, else a new one. */
export async function resolveConnectionId(signal: AbortSignal): Promise<string> {
  const deviceId = await resolveDeviceId()
  const stored = getStoredConnectionId()
  if (stored && settings().get(DEVICE_ID_STORE_KEY) === deviceId) return stored
  if (stored) await retireSuperseded(stored, signal)

  const { id } = await registerConnection(deviceId, signal)
  settings().set(DEVICE_ID_STORE_KEY, deviceId)
  settings().set(CONNECTION_ID_KEY, id)
  settings().set(OWNER_KEY, getIdentity()!)
  return id
}

async function retireSuperseded(connectionId: string, signal: AbortSignal): Promise<void> {
  await recordSyncCarryOver(connectionId, signal)
  try {
    await disconnectConnection(connectionId, signal)
  } catch (error) {
    logFailure(error, 'Could not disconnect the superseded iMessage connection: %s')
  }
}
