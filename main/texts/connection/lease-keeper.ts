import type { ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../core/detach.ts'
import { isRefusedWith } from '../requests/api-errors.ts'
import { acquireLease, getConnectionStatus, sendHeartbeat } from './connection-api.ts'
import { logFailure } from './connection-log.ts'
import {
  adoptConnection,
  advanceEpoch,
  currentEpoch,
  getActiveLease,
  isDeviceVerified,
  NO_LEASE,
  NO_VERIFICATION_FAILURE,
  setSnapshot,
  snapshotFromConnection
} from './connection-state.ts'
import { runDeviceVerification } from './device-verification.ts'
import type { Epoch } from './epoch.ts'
import { forgetStoredConnection, getStoredConnectionId, resolveConnectionId, storeAutoResume } from './stored-connection.ts'
import { applyPendingSyncCarryOver } from './sync-consent.ts'

const HEARTBEAT_FAILURES_BEFORE_OFFLINE = 2

/** Holds on to a lease that was just granted. What began under an earlier one, such as the device's proof, begins anew. */
async function holdLease(record: ImessageConnection): Promise<void> {
  const myEpoch = advanceEpoch()
  startHeartbeat(myEpoch)
  const snapshot = adoptConnection(record, { ...snapshotFromConnection(record), ...NO_VERIFICATION_FAILURE })
  if (isDeviceVerified(snapshot)) await applyPendingSyncCarryOver(myEpoch.signal)
  else detach(runDeviceVerification(myEpoch), 'verify the device key')
}

/** Goes on trying to take the lease, at the pace of the heartbeat. */
export function waitForLease(): void {
  const myEpoch = currentEpoch()
  myEpoch.repeat(async () => {
    try {
      await takeLease(myEpoch.signal)
    } catch (error) {
      if (myEpoch.signal.aborted) return
      if (isRefusedWith(error, 409)) setSnapshot({ status: 'conflict' })
      else logFailure(error, 'Waiting for the iMessage lease: %s')
    }
  })
}

/** Registers this Mac if need be, and takes the lease of its connection. */
export async function takeLease(signal: AbortSignal): Promise<void> {
  const storedBefore = getStoredConnectionId()
  const connectionId = await resolveConnectionId(signal)
  try {
    const record = await acquireLease(connectionId, signal)
    storeAutoResume(true)
    await holdLease(record)
  } catch (error) {
    if (signal.aborted || connectionId !== storedBefore || !isRefusedWith(error, 404)) throw error
    // The backend no longer has the connection: this Mac registers anew.
    forgetStoredConnection()
    await takeLease(signal)
  }
}

/** The wait for a lease goes on through a sleep. */
export function suspendHeartbeat(): void {
  if (getActiveLease()) currentEpoch().pause()
}

/** The lease has probably run out during the sleep, so the first beat does not wait. */
export function resumeHeartbeat(): void {
  if (!getActiveLease()) return
  detach(runHeartbeat(currentEpoch()), 'keep the iMessage lease')
  startHeartbeat(currentEpoch())
}

function startHeartbeat(myEpoch: Epoch): void {
  myEpoch.consecutiveHeartbeatFailures = 0
  myEpoch.repeat(() => runHeartbeat(myEpoch))
}

async function runHeartbeat(myEpoch: Epoch): Promise<void> {
  const { lease, signal } = myEpoch
  if (!lease) return
  try {
    adoptConnection(await sendHeartbeat(lease, signal))
    myEpoch.consecutiveHeartbeatFailures = 0
  } catch (error) {
    if (signal.aborted) return
    if (isRefusedWith(error, 409)) return await recoverLease(lease.connectionId, myEpoch)
    logFailure(error, 'Heartbeat failed (%d in a row): %s', ++myEpoch.consecutiveHeartbeatFailures)
    if (myEpoch.consecutiveHeartbeatFailures >= HEARTBEAT_FAILURES_BEFORE_OFFLINE) setSnapshot({ status: 'offline' })
  }
}

async function recoverLease(connectionId: string, myEpoch: Epoch): Promise<void> {
  const { signal } = myEpoch
  myEpoch.pause()
  try {
    const { status } = await getConnectionStatus(connectionId, signal)
    if (status === 'revoked') return markLeaseLost('revoked')
    await holdLease(await acquireLease(connectionId, signal))
  } catch (error) {
    if (signal.aborted) return
    if (isRefusedWith(error, 409)) return markLeaseLost('conflict')
    logFailure(error, 'Lease recovery failed: %s')
    myEpoch.repeat(() => recoverLease(connectionId, myEpoch))
    setSnapshot({ status: 'offline' })
  }
}

function markLeaseLost(status: 'revoked' | 'conflict'): void {
  advanceEpoch()
  // A Mac that waits for another one takes over when that is gone, after a restart too.
  if (status === 'conflict') waitForLease()
  else storeAutoResume(false)
  setSnapshot({ status, ...NO_LEASE })
}
