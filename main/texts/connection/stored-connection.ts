import { errorName } from '../../core/errors/error-name.ts'
import { getIdentity, type Identity } from '../../core/session/stored-session.ts'
import { settings } from '../../core/storage.ts'
import { isSignedInAccount } from '../account.ts'
import { disconnectConnection, registerConnection } from './connection-api.ts'
import { log } from './connection-log.ts'
import { isOvertaken } from './connection-state.ts'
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

/** The stored connection while it is this account's and this device's, else a new one. Undefined when overtaken. */
export async function resolveConnectionId(myEpoch: number): Promise<string | undefined> {
  const deviceId = await resolveDeviceId()
  if (isOvertaken(myEpoch)) return undefined
  const stored = getStoredConnectionId()
  if (stored && settings().get(DEVICE_ID_STORE_KEY) === deviceId) return stored
  if (stored) await retireSuperseded(stored, myEpoch)
  if (isOvertaken(myEpoch)) return undefined

  const owner = getIdentity()
  const { id } = await registerConnection(deviceId)
  if (!owner || isOvertaken(myEpoch)) return undefined
  storeConnection(id, deviceId, owner)
  return id
}

async function retireSuperseded(connectionId: string, myEpoch: number): Promise<void> {
  await recordSyncCarryOver(connectionId, myEpoch)
  try {
    if (!isOvertaken(myEpoch)) await disconnectConnection(connectionId)
  } catch (error) {
    log.warn('Could not disconnect the superseded iMessage connection: %s', errorName(error))
  }
}

function storeConnection(connectionId: string, deviceId: string, owner: Identity): void {
  settings().set(DEVICE_ID_STORE_KEY, deviceId)
  settings().set(CONNECTION_ID_KEY, connectionId)
  settings().set(OWNER_KEY, owner)
}
