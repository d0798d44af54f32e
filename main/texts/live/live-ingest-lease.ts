import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { getActiveLease, getConnectionSnapshot, isDeviceVerified } from '../connection/connection-state.ts'
import type { Lease } from '../connection/epoch.ts'

/** The lease under which new messages may be sent now, if they may. */
export function getLiveIngestLease(): Lease | undefined {
  return isEligibleForLiveIngest(getConnectionSnapshot()) ? getActiveLease() : undefined
}

/** "offline" only says that heartbeats have failed; an upload may well get through. */
function isEligibleForLiveIngest(snapshot: ImessageConnectionSnapshot): boolean {
  return isDeviceVerified(snapshot) && snapshot.syncEnabled && (snapshot.status === 'online' || snapshot.status === 'offline')
}
