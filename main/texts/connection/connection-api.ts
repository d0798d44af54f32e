import type { ImessageChallenge, ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import { DeviceVerificationApiError, ImessageConnectionApiError } from '../requests/api-errors.ts'
import { connectionPath, CONNECTIONS_PATH } from '../requests/paths.ts'
import { requestJson, type JsonRequest, type RequestArea } from '../requests/request-json.ts'
import type { Lease } from './connection-state.ts'

const CONNECTION: RequestArea = { category: 'imessage-connection', RefusalError: ImessageConnectionApiError }
const VERIFICATION: RequestArea = { category: 'imessage-connection', RefusalError: DeviceVerificationApiError, hasCodes: true }

interface VerificationChallenge {
  challengeId: string
  leaseGeneration: number
  nonce: string
  expiresAt: string
  signedMessagePrefix: string
}

export function registerConnection(deviceId: string): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, { operation: 'register', path: CONNECTIONS_PATH, body: { device_id: deviceId } })
}

export function acquireLease(connectionId: string): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'acquire_lease'))
}

export function sendHeartbeat({ connectionId, leaseGeneration }: Lease): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'heartbeat', { lease_generation: leaseGeneration }))
}

export function disconnectConnection(connectionId: string): Promise<ImessageConnection> {
  return requestConnection(CONNECTION, action(connectionId, 'disconnect'))
}

export function getConnectionStatus(connectionId: string): Promise<ImessageConnection & { offline?: boolean }> {
  return requestConnection(CONNECTION, { operation: 'status', path: connectionPath(connectionId, 'status') })
}

export async function registerDeviceKey(connectionId: string, publicKey: string, algorithm: string): Promise<void> {
  await requestJson(VERIFICATION, action(connectionId, 'register_device_key', { public_key: publicKey, algorithm }))
}

export async function createVerificationChallenge({ connectionId, leaseGeneration }: Lease): Promise<VerificationChallenge> {
  const request = action(connectionId, 'verification_challenge', { lease_generation: leaseGeneration })
  const challenge = await requestJson<ImessageChallenge>(VERIFICATION, request)
  return {
    challengeId: challenge.challenge_id,
    leaseGeneration: challenge.lease_generation,
    nonce: challenge.nonce,
    expiresAt: challenge.expires_at,
    signedMessagePrefix: challenge.signed_message_prefix
  }
}

export function verifyDevice(connectionId: string, challengeId: string, signature: string): Promise<ImessageConnection> {
  return requestConnection(VERIFICATION, action(connectionId, 'verify', { challenge_id: challengeId, signature }))
}

export function setSyncEnabled({ connectionId, leaseGeneration }: Lease, syncEnabled: boolean): Promise<ImessageConnection> {
  const body = { lease_generation: leaseGeneration, sync_enabled: syncEnabled }
  return requestConnection(VERIFICATION, action(connectionId, 'set_sync_enabled', body))
}

function action(connectionId: string, operation: string, body?: object): JsonRequest {
  return { operation, method: 'POST', path: connectionPath(connectionId, `_${operation}`), body }
}

async function requestConnection(area: RequestArea, request: JsonRequest): Promise<ImessageConnection> {
  return (await requestJson<{ connection: ImessageConnection }>(area, request)).connection
}
