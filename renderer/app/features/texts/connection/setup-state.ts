import type { ImessageConnectionSnapshot, ImessageConnectionStatus } from '#shared/texts/connection.ts'
import type { ReadinessState } from './use-photon-readiness.ts'

type SetupAction = keyof typeof ACTION_LABEL
type AttentionReason = keyof typeof ATTENTION
type VerificationFailure = ImessageConnectionSnapshot['deviceVerificationFailure']

interface Advice {
  action: SetupAction | null
  message: string
}

/** The one view that every surface has of the setup. */
export type ImessageSetupState =
  | { kind: 'loading' | 'not-set-up' | 'connecting' | 'sync-off' }
  | { kind: 'connected'; lastSyncedAt: string | null }
  | ({ kind: 'needs-attention'; reason: AttentionReason; actionLabel: string } & Advice)

export const CONNECTED_STATUSES: readonly ImessageConnectionStatus[] = ['unverified', 'online', 'offline']
export const SYNC_OFF_MESSAGE = 'Sync is off — finish setup.'
export const CONNECT_FAILED_MESSAGE = 'Couldn’t connect iMessage. Try again.'

const ANOTHER_MAC_MESSAGE =
  'This Kiroa account is already syncing iMessage on another Mac (or another Kiroa build). Only one can sync at a time, so this Mac takes over once that one disconnects or quits.'
const NOT_VERIFIED_MESSAGE = 'Kiroa couldn’t verify this Mac for your account. Reconnect to set it up again.'

const ACTION_LABEL = { 'open-full-disk-access': 'Open System Settings', reconnect: 'Reconnect', 'retry-setup': 'Try again' }

const ATTENTION = {
  'full-disk-access': { action: 'open-full-disk-access', message: 'Kiroa needs Full Disk Access to read Messages.' },
  unsupported: { action: null, message: 'iMessage sync isn’t supported on this Mac.' },
  'disconnected-elsewhere': { action: 'reconnect', message: 'iMessage was disconnected from this Mac. Reconnect to keep syncing.' },
  'other-mac': { action: null, message: ANOTHER_MAC_MESSAGE },
  offline: {
    action: 'reconnect',
    message: 'Can’t reach Kiroa right now. It retries on its own, so reconnect only if this doesn’t clear up.'
  },
  'connect-failed': { action: 'reconnect', message: CONNECT_FAILED_MESSAGE },
  'setup-incomplete': { action: 'reconnect', message: 'Kiroa couldn’t finish setting up this Mac. Reconnect to start over.' }
} satisfies Record<string, Advice>

const SETUP_INCOMPLETE: Record<NonNullable<VerificationFailure>, Advice> = {
  'another-device': { action: null, message: ANOTHER_MAC_MESSAGE },
  'not-found': { action: 'reconnect', message: NOT_VERIFIED_MESSAGE },
  rejected: { action: 'reconnect', message: NOT_VERIFIED_MESSAGE },
  'key-unavailable': {
    action: 'retry-setup',
    message: 'Kiroa couldn’t read its security key from this Mac’s Keychain. Quit and reopen Kiroa, then try again.'
  },
  network: { action: 'retry-setup', message: 'Couldn’t reach Kiroa to finish setting up this Mac. Check your connection, then try again.' }
}

export function deriveImessageSetupState({
  snapshot,
  readiness
}: {
  snapshot: ImessageConnectionSnapshot | undefined
  readiness: ReadinessState | undefined
}): ImessageSetupState {
  if (readiness === 'permission-required') return needsAttention('full-disk-access')
  if (readiness === 'unsupported-platform') return needsAttention('unsupported')
  if (!snapshot) return { kind: 'loading' }
  switch (snapshot.status) {
    case 'not_connected':
    case 'disconnected':
      return { kind: 'not-set-up' }
    case 'connecting':
    case 'unverified':
    case 'online':
      if (snapshot.deviceVerificationFailed) return setupIncomplete(snapshot.deviceVerificationFailure)
      if (snapshot.status !== 'online' || !snapshot.deviceKeyVerifiedAt) return { kind: 'connecting' }
      return snapshot.syncEnabled ? { kind: 'connected', lastSyncedAt: snapshot.lastHeartbeatAt } : { kind: 'sync-off' }
    case 'revoked':
      return needsAttention('disconnected-elsewhere')
    case 'conflict':
      return needsAttention('other-mac')
    case 'offline':
      return needsAttention('offline')
    case 'error':
    default:
      return needsAttention('connect-failed')
  }
}

export function attentionReason(state: ImessageSetupState): AttentionReason | undefined {
  return state.kind === 'needs-attention' ? state.reason : undefined
}

function needsAttention(reason: AttentionReason): ImessageSetupState {
  return toState(reason, ATTENTION[reason])
}

function setupIncomplete(failure: VerificationFailure): ImessageSetupState {
  return toState('setup-incomplete', failure ? SETUP_INCOMPLETE[failure] : ATTENTION['setup-incomplete'])
}

function toState(reason: AttentionReason, { action, message }: Advice): ImessageSetupState {
  return { kind: 'needs-attention', reason, action, message, actionLabel: action ? ACTION_LABEL[action] : '' }
}
