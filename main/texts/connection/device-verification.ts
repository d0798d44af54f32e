/*
 * Proves to the backend that this Mac holds its device key, and retries failures that may pass. An
 * attempt registers the public key, fetches a challenge, signs it and adopts the record that comes
 * back. The run belongs to one epoch and ends with it. A final failure is written to the snapshot,
 * not thrown.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { DeviceVerificationApiError, isRefusedWith, isTransientFailure } from '../requests/api-errors.ts'
import { createVerificationChallenge, registerDeviceKey, verifyDevice } from './connection-api.ts'
import { log, logFailure } from './connection-log.ts'
import {
  adoptConnection,
  currentEpoch,
  getActiveLease,
  getConnectionSnapshot,
  isDeviceVerified,
  NO_VERIFICATION_FAILURE,
  setSnapshot
} from './connection-state.ts'
import { DEVICE_KEY_ALGORITHM, DeviceKeyUnavailableError, getOrCreateDevicePublicKey, signVerificationMessage } from './device-key.ts'
import type { Epoch } from './epoch.ts'
import { applyPendingSyncCarryOver } from './sync-consent.ts'

/**
 * Up to three attempts, with 2 and then 5 seconds between them.
 */
const DEVICE_VERIFICATION_RETRY_DELAYS_MS = [2000, 5000]

/** The user's "try again". */
export async function verifyImessageDevice(): Promise<ImessageConnectionSnapshot> {
  if (!getActiveLease()) throw new Error('No active iMessage connection lease — connect before verifying the device key.')
  if (isDeviceVerified(getConnectionSnapshot())) return getConnectionSnapshot()
  // Clears the old failure first, so that it does not show while the new run is under way.
  setSnapshot(NO_VERIFICATION_FAILURE)
  return await runDeviceVerification(currentEpoch())
}

/** Proves to the backend that this Mac holds its key; one run an epoch. The outcome stands in the snapshot. */
export function runDeviceVerification(myEpoch: Epoch): Promise<ImessageConnectionSnapshot> {
  // A second caller in the same epoch gets the run in progress. Emptying the field at the end lets
  // a later "try again" start afresh.
  return (myEpoch.deviceVerification ??= verifyWithRetry(myEpoch).finally(() => (myEpoch.deviceVerification = undefined)))
}

async function verifyWithRetry(myEpoch: Epoch): Promise<ImessageConnectionSnapshot> {
  const { signal } = myEpoch
  for (let attempt = 0; !signal.aborted; attempt++) {
    try {
      await attemptDeviceVerification(myEpoch)
      // If the epoch ended meanwhile, the snapshot belongs to its successor and is only read.
      if (!signal.aborted) return setSnapshot(NO_VERIFICATION_FAILURE)
    } catch (error) {
      logFailure(error, 'Device key verification failed: %s')
      if (signal.aborted) break
      const delay = DEVICE_VERIFICATION_RETRY_DELAYS_MS[attempt]
      if (delay === undefined || !isRetryableVerificationError(error)) return giveUp(error)
      await pause(delay)
    }
  }
  return getConnectionSnapshot()
}

async function attemptDeviceVerification(myEpoch: Epoch): Promise<void> {
  const { lease, signal } = myEpoch
  if (!lease) return
  // Registered on each attempt, as the stored key may have been unreadable and replaced.
  await registerDeviceKey(lease.connectionId, getOrCreateDevicePublicKey(), DEVICE_KEY_ALGORITHM, signal)
  const challenge = await createVerificationChallenge(lease, signal)
  // The signature covers these exact bytes, so order and separators must not change. Prefix P,
  // connection c1, generation 7 and nonce n give four lines, P, c1, 7 and n, with no newline at
  // the end.
  const message = [challenge.signedMessagePrefix, lease.connectionId, challenge.leaseGeneration, challenge.nonce].join('\n')
  adoptConnection(await verifyDevice(lease.connectionId, challenge.challengeId, signVerificationMessage(message), signal))
  // Runs after the record is adopted, when the snapshot already shows what the backend verified.
  await applyPendingSyncCarryOver(signal)
}

function giveUp(error: unknown): ImessageConnectionSnapshot {
  const failure = classifyVerificationFailure(error)
  log.warn('Device key verification gave up: %s', failure)
  return setSnapshot({ deviceVerificationFailed: true, deviceVerificationFailure: failure })
}

/**
 * Waiting does not bring back secure storage, so that failure ends the run at once.
 */
function isRetryableVerificationError(error: unknown): boolean {
  return !(error instanceof DeviceKeyUnavailableError) && isTransientFailure(error)
}

/**
 * The order matters: a stale lease is told by its code before the status is looked at. A status of
 * 400 or more then counts as "rejected" unless it is transient, which leaves "network".
 */
function classifyVerificationFailure(error: unknown): ImessageConnectionSnapshot['deviceVerificationFailure'] {
  if (error instanceof DeviceKeyUnavailableError) return 'key-unavailable'
  if (!(error instanceof DeviceVerificationApiError)) return 'network'
  if (error.code === 'lease_stale') return 'another-device'
  if (isRefusedWith(error, 404)) return 'not-found'
  return error.status >= 400 && !isTransientFailure(error) ? 'rejected' : 'network'
}
