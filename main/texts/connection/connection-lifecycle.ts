/*
 * Connects, resumes, disconnects and refreshes the iMessage connection, and ties this to login,
 * logout and the computer's sleep. A change of direction advances the shared epoch, which aborts
 * the signal that earlier work checks or hands to its requests, so late answers do not overwrite
 * newer state. Callers get a snapshot back, and a failed backend call is logged and shown there
 * instead of thrown. The events have an effect only after wireConnectionLifecycleHooks has run.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { power } from '#native/shell/power.ts'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { detach } from '../../core/detach.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { getSession } from '../../core/session/stored-session.ts'
import { withdrawChosenHistoryImports } from '../history/history-import-queue.ts'
import { disposeHistoryImportSession } from '../history/history-import-session.ts'
import { checkPhotonReadiness } from '../messages/photon-readiness.ts'
import { isRefusedWith, isTransientFailure } from '../requests/api-errors.ts'
import { disconnectConnection, getConnectionStatus } from './connection-api.ts'
import { logFailure } from './connection-log.ts'
import {
  adoptConnection,
  advanceEpoch,
  currentEpoch,
  getActiveLease,
  getConnectionSnapshot,
  NO_LEASE,
  NO_VERIFICATION_FAILURE,
  NOT_CONNECTED,
  setSnapshot,
  snapshotFromConnection
} from './connection-state.ts'
import { resumeHeartbeat, suspendHeartbeat, takeLease, waitForLease } from './lease-keeper.ts'
import { getStoredConnectionId, mayResume, storeAutoResume } from './stored-connection.ts'
import { clearSyncCarryOver } from './sync-consent.ts'

/**
 * The waits after the first and second failure. The third finds no entry and gives up, so there
 * are three attempts at most.
 */
const CONNECT_RETRY_DELAYS_MS = [2000, 5000]

let connectInFlight: Promise<ImessageConnectionSnapshot> | undefined

/** Registers this Mac if need be and takes the lease. Callers at the same time share one connect. */
export function connectImessage(): Promise<ImessageConnectionSnapshot> {
  if (connectInFlight) return connectInFlight
  const connect = performConnect()
    .then(getConnectionSnapshot)
    .finally(() => {
      // After letGo a newer connect may have taken this place, and an older one that ends late
      // must not clear it.
      if (connectInFlight === connect) connectInFlight = undefined
    })
  return (connectInFlight = connect)
}

/** Connects if the signed-in account has left this Mac connected. */
export async function resumeImessageConnection(): Promise<ImessageConnectionSnapshot> {
  // Read before the wait for readiness, so that a disconnect or logout meanwhile keeps the connect
  // from starting.
  const { signal } = currentEpoch()
  const isReady = mayResume() && getSession() && (await checkPhotonReadiness()).state === 'ready'
  return isReady && !signal.aborted ? await connectImessage() : getConnectionSnapshot()
}

/** Stops sending at once, whether or not the backend can be told. */
export async function disconnectImessage(): Promise<ImessageConnectionSnapshot> {
  // Must come before letGo, since the new epoch has no lease. The stored id serves when no lease
  // is held.
  const connectionId = getActiveLease()?.connectionId ?? getStoredConnectionId()
  // This is the new epoch's signal: it aborts if the user connects again while the backend is
  // being told.
  const signal = letGo()
  detach(disposeHistoryImportSession(), 'stop the history import')
  withdrawChosenHistoryImports()
  storeAutoResume(false)
  try {
    if (connectionId) await disconnectConnection(connectionId)
  } catch (error) {
    logFailure(error, 'Backend disconnect call failed; local heartbeat activity is already stopped: %s')
  }
  // If something newer has begun, its status stands and "disconnected" is not written over it.
  return signal.aborted ? getConnectionSnapshot() : setSnapshot({ status: 'disconnected', ...NO_LEASE })
}

/**
 * Without a lease the backend is not asked. When the read fails, the last snapshot stays as it
 * was.
 */
export async function refreshConnectionStatus(): Promise<ImessageConnectionSnapshot> {
  const { lease, signal } = currentEpoch()
  if (!lease) return getConnectionSnapshot()
  try {
    const record = await getConnectionStatus(lease.connectionId, signal)
    // What the device has proven is not this read's to say.
    const { deviceKeyAlgorithm, deviceKeyVerifiedAt, sourceVerifiedAt } = getConnectionSnapshot()
    adoptConnection(record, {
      ...snapshotFromConnection(record, record.offline),
      deviceKeyAlgorithm,
      deviceKeyVerifiedAt,
      sourceVerifiedAt
    })
  } catch (error) {
    logFailure(error, 'Status refresh failed: %s')
  }
  return getConnectionSnapshot()
}

export function wireConnectionLifecycleHooks(): void {
  authEmitter.on(AUTH_EVENTS.LOGOUT, () => {
    stopLocalConnectionActivity()
    // Only a logout drops this; the login hook leaves it in place.
    clearSyncCarryOver()
  })
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, () => {
    // Ends what an earlier session still runs and resets the snapshot before the new account
    // resumes.
    stopLocalConnectionActivity()
    detach(resumeImessageConnection(), 'resume the text connection')
  })
  power.on('suspend', suspendHeartbeat)
  power.on('resume', resumeHeartbeat)
}

/** The backend is told nothing, so that the next start resumes. */
export function disposeConnectionLifecycle(): void {
  letGo()
}

/**
 * Unlike the user's disconnect, this leaves the stored wish to resume untouched, so a later login
 * can connect again.
 */
function stopLocalConnectionActivity(): void {
  letGo()
  detach(disposeHistoryImportSession(), 'stop the history import')
  setSnapshot(NOT_CONNECTED)
}

/** Ends all that keeps or seeks a lease. A connect that still hangs is not the answer to the next one. */
function letGo(): AbortSignal {
  connectInFlight = undefined
  return advanceEpoch().signal
}

async function performConnect(): Promise<void> {
  const epochBefore = currentEpoch()
  const isReady = getSession() && (await checkPhotonReadiness()).state === 'ready'
  // Comes before the readiness result is used, or a connect that was overtaken would still write
  // "error".
  if (epochBefore.signal.aborted) return
  if (!isReady) return void setSnapshot({ status: 'error' })

  // Ends the old heartbeat, wait or lease before a new one is sought.
  const { signal } = advanceEpoch()
  setSnapshot({ status: 'connecting', ...NO_VERIFICATION_FAILURE })
  for (let attempt = 0; !signal.aborted; attempt++) {
    try {
      return await takeLease(signal)
    } catch (error) {
      logFailure(error, 'Connect failed (attempt %d): %s', attempt + 1)
      // Also aborted once the lease is granted, because holdLease opens an epoch of its own. A
      // failure after that point must not take the lease again.
      if (signal.aborted) return
      const delay = CONNECT_RETRY_DELAYS_MS[attempt]
      if (delay === undefined || !isTransientFailure(error)) return giveUpConnecting(error)
      // The pause does not listen to the signal; the loop's condition checks it afterwards.
      await pause(delay)
    }
  }
}

function giveUpConnecting(error: unknown): void {
  const isConflict = isRefusedWith(error, 409)
  // takeLease stores this only when the lease is granted. Storing it here lets a Mac that met a
  // conflict go on trying after a restart.
  if (isConflict && getStoredConnectionId()) storeAutoResume(true)
  // An app that opens at login is often there before the network.
  if (isConflict || (isTransientFailure(error) && mayResume())) waitForLease()
  setSnapshot({ status: isConflict ? 'conflict' : 'error' })
}
