import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { getIdentity } from '../../core/session/stored-session.ts'
import { settings } from '../../core/storage.ts'
import { isSignedInAccount } from '../account.ts'
import { getConnectionStatus, setSyncEnabled } from './connection-api.ts'
import { logFailure } from './connection-log.ts'
import { adoptConnection, currentEpoch, getConnectionSnapshot, isDeviceVerified } from './connection-state.ts'

/** Holds the account whose consent has yet to move from a superseded connection to its new one. */
const CARRY_OVER_KEY = 'imessage.sync_carry_over'

/** Gives the owner's consent to sync from this Mac. */
export async function startImessageSync(): Promise<ImessageConnectionSnapshot> {
  const { lease, signal } = currentEpoch()
  if (!lease) throw new Error('No active iMessage connection lease — connect before starting sync.')
  const record = await setSyncEnabled(lease, true)
  return signal.aborted ? getConnectionSnapshot() : adoptConnection(record)
}

export async function recordSyncCarryOver(supersededId: string, signal: AbortSignal): Promise<void> {
  try {
    const { sync_enabled: hasConsent } = await getConnectionStatus(supersededId, signal)
    if (hasConsent) settings().set(CARRY_OVER_KEY, getIdentity()!)
  } catch (error) {
    logFailure(error, 'Could not read sync consent of the superseded iMessage connection: %s')
  }
}

export async function applyPendingSyncCarryOver(signal: AbortSignal): Promise<void> {
  const owner = settings().get(CARRY_OVER_KEY)
  if (!owner) return
  const snapshot = getConnectionSnapshot()
  if (!isSignedInAccount(owner) || snapshot.syncEnabled) return clearSyncCarryOver()
  if (!isDeviceVerified(snapshot)) return
  try {
    await startImessageSync()
    if (!signal.aborted) clearSyncCarryOver()
  } catch (error) {
    logFailure(error, 'Could not carry sync consent over to the migrated iMessage connection: %s')
  }
}

export function clearSyncCarryOver(): void {
  settings().set(CARRY_OVER_KEY, false)
}
