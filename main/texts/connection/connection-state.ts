/*
 * Holds the state that the connection code shares: one snapshot for readers and listeners, and the
 * current epoch with its lease. Backend records enter through adoptConnection, which sets the
 * lease before it publishes the snapshot. Ending an epoch leaves the snapshot alone, so a new
 * status has to be set separately.
 */
import type { ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import type { ImessageConnectionSnapshot, ImessageConnectionStatus } from '#shared/texts/connection.ts'
import { Epoch, type Lease } from './epoch.ts'

/**
 * checkedAt is left out because setSnapshot stamps it on every change.
 */
type SnapshotChange = Partial<Omit<ImessageConnectionSnapshot, 'checkedAt'>>

export const NO_VERIFICATION_FAILURE = { deviceVerificationFailed: false, deviceVerificationFailure: null } as const
export const NO_LEASE = { leaseGeneration: null, leaseExpiresAt: null } as const
/**
 * Required makes the compiler ask for each field, so a newly added one cannot survive a reset by
 * oversight.
 */
export const NOT_CONNECTED: Required<SnapshotChange> = {
  status: 'not_connected',
  connectionId: null,
  ...NO_LEASE,
  lastHeartbeatAt: null,
  deviceKeyAlgorithm: null,
  deviceKeyVerifiedAt: null,
  syncEnabled: false,
  sourceVerifiedAt: null,
  ...NO_VERIFICATION_FAILURE
}

const snapshotListeners = new Set<(snapshot: ImessageConnectionSnapshot) => void>()
let snapshot: ImessageConnectionSnapshot = { ...NOT_CONNECTED, checkedAt: new Date().toISOString() }
let epoch = new Epoch()

export function getConnectionSnapshot(): ImessageConnectionSnapshot {
  return snapshot
}

export function setSnapshot(change: SnapshotChange): ImessageConnectionSnapshot {
  // Kept apart from the module's variable, which a listener may replace by calling setSnapshot
  // itself. The loop runs over a copy, so listeners may come and go meanwhile.
  const next = (snapshot = { ...snapshot, ...change, checkedAt: new Date().toISOString() })
  for (const listener of [...snapshotListeners]) listener(next)
  return next
}

/**
 * Returns the function that unsubscribes. A listener added twice is held once, and the first
 * removal ends it.
 */
export function onConnectionSnapshotChange(listener: (snapshot: ImessageConnectionSnapshot) => void): () => void {
  snapshotListeners.add(listener)
  return () => void snapshotListeners.delete(listener)
}

/** Gone from the moment the user disconnects, while the snapshot still waits for the backend's answer. */
export function getActiveLease(): Lease | undefined {
  return epoch.lease
}

/** Takes the backend's word on a connection whose lease this Mac holds. */
export function adoptConnection(record: ImessageConnection, change = snapshotFromConnection(record)): ImessageConnectionSnapshot {
  epoch.lease = { connectionId: record.id, leaseGeneration: record.lease_generation }
  return setSnapshot(change)
}

/**
 * Keep the returned epoch across an await; asking again afterwards may give a newer one.
 */
export function currentEpoch(): Epoch {
  return epoch
}

export function advanceEpoch(): Epoch {
  epoch.end()
  return (epoch = new Epoch())
}

export function isDeviceVerified({ deviceKeyVerifiedAt }: ImessageConnectionSnapshot): boolean {
  return Boolean(deviceKeyVerifiedAt)
}

/**
 * The verification failure fields are not among these, so a heartbeat's record leaves them as they
 * are.
 */
export function snapshotFromConnection(record: ImessageConnection, offline = false): SnapshotChange {
  return {
    status: mapBackendStatus(record.status, offline),
    connectionId: record.id,
    leaseGeneration: record.lease_generation,
    leaseExpiresAt: record.lease_expires_at,
    lastHeartbeatAt: record.last_heartbeat_at,
    deviceKeyAlgorithm: record.device_key_algorithm,
    deviceKeyVerifiedAt: record.device_key_verified_at,
    syncEnabled: record.sync_enabled,
    sourceVerifiedAt: record.verified_at
  }
}

function mapBackendStatus(status: string, offline: boolean): ImessageConnectionStatus {
  // These two outrank the offline flag: a revoked connection that is offline stays "revoked".
  if (status === 'revoked' || status === 'unverified') return status
  return offline ? 'offline' : 'online'
}
