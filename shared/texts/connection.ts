/** Whether the Messages database of this computer can be read. */
export interface PhotonReadinessResult {
  state: 'ready' | 'permission-required' | 'unsupported-platform' | 'initialization-error'
  checkedAt: string
}

export type FullDiskAccessRevealAnswer =
  { ok: true } | { ok: false; reason: 'unsupported-platform' | 'not-packaged' | 'bundle-not-found' | 'reveal-failed' }

export type ImessageConnectionStatus =
  'not_connected' | 'connecting' | 'online' | 'offline' | 'unverified' | 'revoked' | 'conflict' | 'disconnected' | 'error'

/** How this computer's right to sync the account's texts stands. Times are ISO 8601 texts. */
export interface ImessageConnectionSnapshot {
  status: ImessageConnectionStatus
  connectionId: string | null
  /** Numbers the lease that this computer holds; null when it holds none. */
  leaseGeneration: number | null
  leaseExpiresAt: string | null
  lastHeartbeatAt: string | null
  checkedAt: string
  deviceKeyAlgorithm: string | null
  /** Set exactly when the device is verified. */
  deviceKeyVerifiedAt: string | null
  syncEnabled: boolean
  sourceVerifiedAt: string | null
  deviceVerificationFailed: boolean
  deviceVerificationFailure: 'key-unavailable' | 'another-device' | 'not-found' | 'rejected' | 'network' | null
}
