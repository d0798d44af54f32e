import type { HistoryImportCapability, HistoryImportStartRequest } from '#shared/texts/history-import.ts'
import { deriveHistoryImportCapability } from '#shared/texts/history-import-capability.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { getSession } from '../../core/session/stored-session.ts'
import { getActiveLease, getConnectionSnapshot, type Lease } from '../connection/connection-state.ts'
import { getOwnerSyncPolicy } from '../policy/sync-policy-api.ts'
import type { CreateImportArguments } from './history-import-client.ts'
import { startHistoryImportSession } from './history-import-session.ts'

export function getHistoryImportCapability(): HistoryImportCapability {
  return deriveHistoryImportCapability(getConnectionSnapshot())
}

/** Imports a conversation now; settles when the import has ended. */
export async function startManualImport({ chatId, ...request }: HistoryImportStartRequest): Promise<void> {
  const policy = await getOwnerSyncPolicy(requireImportLease().connectionId)
  // Asked again: the user may have disconnected while the policy was read.
  await startHistoryImportSession({ createArgs: manualImportArguments(request, requireImportLease(), policy), chatId })
}

export function manualImportArguments(
  { counterpartyHandle, rangeStart }: Omit<HistoryImportStartRequest, 'chatId'>,
  lease: Lease,
  policy: OwnerSyncPolicy
): CreateImportArguments {
  return {
    ...lease,
    counterpartyHandle,
    trigger: 'manual',
    triggerImessageMessageId: null,
    rangeStart,
    knownOwnerPolicyRevision: policy.owner_policy.revision,
    knownOrganizationPolicyRevision: policy.organization_policy_revision
  }
}

function requireImportLease(): Lease {
  const { available, reason = 'unknown' } = getHistoryImportCapability()
  if (!available) throw new Error(`History import is not available (${reason})`)
  const lease = getActiveLease()
  if (!lease || !getSession()) throw new Error('History import is not available (no active connection, lease, or session)')
  return lease
}
