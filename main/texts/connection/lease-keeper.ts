import type { ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../core/detach.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { isRefusedWith } from '../requests/api-errors.ts'
import { acquireLease, getConnectionStatus, sendHeartbeat } from './connection-api.ts'
import { log } from './connection-log.ts'
import {
  adoptConnection,
  advanceEpoch,
  currentEpoch,
  getActiveLease,
  isDeviceVerified,
  isOvertaken,
  NO_LEASE,
  NO_VERIFICATION_FAILURE,
  setSnapshot,
  snapshotFromConnection
} from './connection-state.ts'
import { runDeviceVerification } from './device-verification.ts'
import { forgetStoredConnection, getStoredConnectionId, resolveConnectionId, storeAutoResume } from './stored-connection.ts'
import { applyPendingSyncCarryOver } from './sync-consent.ts'

const HEARTBEAT_INTERVAL_MS = 30_000
const HEARTBEAT_FAILURES_BEFORE_OFFLINE = 2

/** Keeps or recovers a lease that this Mac has; it rests while the computer sleeps. */
let heartbeatTimer: NodeJS.Timeout | undefined
/** Goes for a lease that this Mac has not. */
let leaseWaitTimer: NodeJS.Timeout | undefined
let consecutiveHeartbeatFailures = 0

/** Holds on to a lease that was just granted. What began under an earlier one, such as the device's proof, begins anew. */
async function holdLease(record: ImessageConnection): Promise<void> {
  const myEpoch = advanceEpoch()
  startHeartbeat()
  const snapshot = adoptConnection(record, { ...snapshotFromConnection(record), ...NO_VERIFICATION_FAILURE })
  if (isDeviceVerified(snapshot)) await applyPendingSyncCarryOver(myEpoch)
  else detach(runDeviceVerification(myEpoch), 'verify the device key')
}

/** Goes on trying to take the lease, at the pace of the heartbeat. */
export function waitForLease(): void {
  stopTimers()
  leaseWaitTimer = repeat(async (myEpoch) => {
    try {
      await takeLease(myEpoch)
    } catch (error) {
      if (isOvertaken(myEpoch)) return
      if (isRefusedWith(error, 409)) setSnapshot({ status: 'conflict' })
      else log.warn('Waiting for the iMessage lease: %s', errorName(error))
    }
  })
}

/** Registers this Mac if need be, and takes the lease of its connection. */
export async function takeLease(myEpoch: number): Promise<void> {
  const storedBefore = getStoredConnectionId()
  const connectionId = await resolveConnectionId(myEpoch)
  if (!connectionId) return
  try {
    const record = await acquireLease(connectionId)
    if (isOvertaken(myEpoch)) return
    storeAutoResume(true)
    await holdLease(record)
  } catch (error) {
    if (isOvertaken(myEpoch) || connectionId !== storedBefore || !isRefusedWith(error, 404)) throw error
    // The backend no longer has the connection: this Mac registers anew.
    forgetStoredConnection()
    await takeLease(myEpoch)
  }
}

export function stopTimers(): void {
  clearInterval(heartbeatTimer)
  clearInterval(leaseWaitTimer)
}

export function suspendHeartbeat(): void {
  clearInterval(heartbeatTimer)
}

/** The lease has probably run out during the sleep, so the first beat does not wait. */
export function resumeHeartbeat(): void {
  if (!getActiveLease()) return
  detach(runHeartbeat(currentEpoch()), 'keep the iMessage lease')
  startHeartbeat()
}

function startHeartbeat(): void {
  stopTimers()
  consecutiveHeartbeatFailures = 0
  heartbeatTimer = repeat(runHeartbeat)
}

function repeat(step: (myEpoch: number) => Promise<unknown>): NodeJS.Timeout {
  const myEpoch = currentEpoch()
  return setInterval(() => {
    if (!isOvertaken(myEpoch)) detach(step(myEpoch), 'keep the iMessage lease')
  }, HEARTBEAT_INTERVAL_MS)
}

async function runHeartbeat(myEpoch: number): Promise<void> {
  const lease = getActiveLease()
  if (!lease) return
  try {
    const record = await sendHeartbeat(lease)
    if (isOvertaken(myEpoch)) return
    consecutiveHeartbeatFailures = 0
    adoptConnection(record)
  } catch (error) {
    if (isOvertaken(myEpoch)) return
    if (isRefusedWith(error, 409)) return await recoverLease(lease.connectionId, myEpoch)
    log.warn('Heartbeat failed (%d in a row): %s', ++consecutiveHeartbeatFailures, errorName(error))
    if (consecutiveHeartbeatFailures >= HEARTBEAT_FAILURES_BEFORE_OFFLINE) setSnapshot({ status: 'offline' })
  }
}

async function recoverLease(connectionId: string, myEpoch: number): Promise<void> {
  stopTimers()
  try {
    const { status } = await getConnectionStatus(connectionId)
    if (isOvertaken(myEpoch)) return
    if (status === 'revoked') return markLeaseLost('revoked')
    const record = await acquireLease(connectionId)
    if (!isOvertaken(myEpoch)) await holdLease(record)
  } catch (error) {
    if (isOvertaken(myEpoch)) return
    if (isRefusedWith(error, 409)) return markLeaseLost('conflict')
    log.warn('Lease recovery failed: %s', errorName(error))
    // Waking up may have started the heartbeat meanwhile.
    stopTimers()
    heartbeatTimer = repeat(() => recoverLease(connectionId, myEpoch))
    setSnapshot({ status: 'offline' })
  }
}

function markLeaseLost(status: 'revoked' | 'conflict'): void {
  advanceEpoch()
  stopTimers()
  // A Mac that waits for another one takes over when that is gone, after a restart too.
  if (status === 'conflict') waitForLease()
  else storeAutoResume(false)
  setSnapshot({ status, ...NO_LEASE })
}
