/*
 * Sends the requests of the iMessage connection to the backend, as thin wrappers around
 * requestJson. Most go through requestConnection and resolve to the connection record; the key
 * registration resolves to nothing, and the challenge is renamed to camel case. Nothing is
 * remembered or retried here, so errors travel on to the callers, who decide by their class and
 * status what comes next.
 */
import type { ImessageChallenge, ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import { DeviceVerificationApiError, ImessageConnectionApiError } from '../requests/api-errors.ts'
import { connectionPath, CONNECTIONS_PATH } from '../requests/paths.ts'
import { requestJson, type JsonRequest, type RequestArea } from '../requests/request-json.ts'
import type { Lease } from './epoch.ts'

const CONNECTION: RequestArea = { category: 'imessage-connection', RefusalError: ImessageConnectionApiError }
/**
 * Device verification sorts its failures by this error class and its code, so the calls it makes
 * must stay in this area.
 */
const VERIFICATION: RequestArea = { category: 'imessage-connection', RefusalError: DeviceVerificationApiError, hasCodes: true }

interface VerificationChallenge {
  challengeId: string
  leaseGeneration: number
  nonce: string
  expiresAt: string
  signedMessagePrefix: string
}

/**
 * There is no connection id yet, so this goes to the collection's path and not through action.
 */
export function registerConnection(deviceId: string, signal: AbortSignal): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, { operation: 'register', path: CONNECTIONS_PATH, body: { device_id: deviceId }, signal })
}

/**
 * No generation is sent: the one granted comes back in the record, and adoptConnection stores it
 * as the lease.
 */
export function acquireLease(connectionId: string, signal: AbortSignal): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'acquire_lease', { signal }))
}

/**
 * Names the generation it believes it holds. The lease keeper takes a 409 as the loss of that
 * lease and tries to recover it.
 */
export function sendHeartbeat({ connectionId, leaseGeneration }: Lease, signal: AbortSignal): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'heartbeat', { body: { lease_generation: leaseGeneration }, signal }))
}

/**
 * The signal may be left out because the user's disconnect ends the epoch first and must still
 * reach the backend.
 */
export function disconnectConnection(connectionId: string, signal?: AbortSignal): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'disconnect', { signal }))
}

/**
 * The record may carry an extra offline flag, which the status refresh turns into the snapshot's
 * status.
 */
export function getConnectionStatus(connectionId: string, signal: AbortSignal): Promise<ImessageConnection & { offline?: boolean }> {
  return requestConnection(CONNECTION, { operation: 'status', path: connectionPath(connectionId, 'status'), signal })
}

export async function registerDeviceKey(connectionId: string, publicKey: string, algorithm: string, signal: AbortSignal): Promise<void> {
  await requestJson(VERIFICATION, action(connectionId, 'register_device_key', { body: { public_key: publicKey, algorithm }, signal }))
}

export async function createVerificationChallenge(lease: Lease, signal: AbortSignal): Promise<VerificationChallenge> {
  const request = action(lease.connectionId, 'verification_challenge', { body: { lease_generation: lease.leaseGeneration }, signal })
  const challenge = await requestJson<ImessageChallenge>(VERIFICATION, request)
  return {
    challengeId: challenge.challenge_id,
    leaseGeneration: challenge.lease_generation,
    nonce: challenge.nonce,
    expiresAt: challenge.expires_at,
    signedMessagePrefix: challenge.signed_message_prefix
  }
}

export function verifyDevice(
  connectionId: string,
  challengeId: string,
  signature: string,
  signal: AbortSignal
): Promise<ImessageConnection> {
  return requestConnection(VERIFICATION, action(connectionId, 'verify', { body: { challenge_id: challengeId, signature }, signal }))
}

/**
 * Takes no signal, so the end of an epoch does not withdraw this request.
 */
export function setSyncEnabled({ connectionId, leaseGeneration }: Lease, syncEnabled: boolean): Promise<ImessageConnection> {
  const body = { lease_generation: leaseGeneration, sync_enabled: syncEnabled }
  return requestConnection(VERIFICATION, action(connectionId, 'set_sync_enabled', { body }))
}

/**
 * The operation also forms the path: "heartbeat" posts to the connection's "_heartbeat". Renaming
 * one therefore changes the address that is called.
 */
function action(connectionId: string, operation: string, request: Pick<JsonRequest, 'body' | 'signal'> = {}): JsonRequest {
  return { operation, method: 'POST', path: connectionPath(connectionId, `_${operation}`), ...request }
}

async function requestConnection(area: RequestArea, request: JsonRequest): Promise<ImessageConnection> {
  return (await requestJson<{ connection: ImessageConnection }>(area, request)).connection
}
