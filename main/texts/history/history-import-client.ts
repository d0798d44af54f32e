import type { ImessageBatchAnswer, ImessageHistoryImport } from '#packages/openapi-client/operations/index.ts'
import type { ImessageHandle } from '#shared/texts/conversations.ts'
import type { HistoryImportRecord } from '#shared/texts/history-import.ts'
import type { Lease } from '../connection/epoch.ts'
import { HistoryImportApiError } from '../requests/api-errors.ts'
import { connectionPath, pathSegment } from '../requests/paths.ts'
import { requestJson, type JsonRequest, type RequestArea } from '../requests/request-json.ts'
import { toMessageResult, toWireMessage, type MessageResult, type SourceMessage } from '../requests/wire-message.ts'

const HISTORY_IMPORT: RequestArea = {
  category: 'imessage-history-import',
  RefusalError: HistoryImportApiError,
  hasCodes: true,
  timeoutMs: 30_000
}

export interface CreateImportArguments extends Lease {
  counterpartyHandle: ImessageHandle
  trigger: HistoryImportRecord['trigger']
  triggerImessageMessageId: string | null
  rangeStart: string | null
  knownOwnerPolicyRevision: number
  knownOrganizationPolicyRevision: number
}

export interface ImportAddress {
  connectionId: string
  importId: string
}

export interface Batch {
  batchSequence: number
  leaseGeneration: number
  messages: SourceMessage[]
  signal: AbortSignal
}

export interface BatchAnswer {
  historyImport: HistoryImportRecord
  progressRecorded: boolean
  results: (MessageResult & { conflictingFields: string[] })[]
}

/** The backend's history imports. Creating and submitting may be repeated: the backend takes each once. */
export class HttpHistoryImportSessionClient {
  readonly #signal: AbortSignal | undefined

  /** An abort ends all requests, also the second attempt of one that is on its way. */
  constructor(signal?: AbortSignal) {
    this.#signal = signal
  }

  async createHistoryImport(create: CreateImportArguments): Promise<{ historyImport: HistoryImportRecord; created: boolean }> {
    const { kind, value } = create.counterpartyHandle
    const answer = await this.#request<{ history_import: ImessageHistoryImport; created: boolean }>({
      operation: 'create_history_import',
      path: connectionPath(create.connectionId, 'history_imports'),
      body: {
        counterparty_handle: { kind, value },
        trigger: create.trigger,
        trigger_imessage_message_id: create.triggerImessageMessageId,
        range_start: create.rangeStart,
        lease_generation: create.leaseGeneration,
        known_owner_policy_revision: create.knownOwnerPolicyRevision,
        known_organization_policy_revision: create.knownOrganizationPolicyRevision
      },
      retries: 1
    })
    return { historyImport: toRecord(answer.history_import), created: answer.created }
  }

  async listHistoryImports(connectionId: string): Promise<HistoryImportRecord[]> {
    const request = { operation: 'list_history_imports', path: connectionPath(connectionId, 'history_imports') }
    return (await this.#request<{ history_imports: ImessageHistoryImport[] }>(request)).history_imports.map(toRecord)
  }

  async submitBatch(address: ImportAddress, { batchSequence, leaseGeneration, messages, signal }: Batch): Promise<BatchAnswer> {
    const answer = await this.#request<ImessageBatchAnswer>({
      operation: 'submit_history_batch',
      path: importPath(address, 'batches'),
      body: { batch_sequence: batchSequence, lease_generation: leaseGeneration, messages: messages.map(toWireMessage) },
      retries: 1,
      signal
    })
    return {
      historyImport: toRecord(answer.history_import),
      progressRecorded: answer.progress_recorded,
      results: answer.results.map((result) => ({ ...toMessageResult(result), conflictingFields: result.conflicting_fields }))
    }
  }

  cancelHistoryImport(address: ImportAddress): Promise<HistoryImportRecord> {
    return this.#change(address, 'cancel', {})
  }

  completeHistoryImport(address: ImportAddress): Promise<HistoryImportRecord> {
    return this.#change(address, 'complete', {})
  }

  resumeHistoryImport(address: ImportAddress, leaseGeneration: number): Promise<HistoryImportRecord> {
    return this.#change(address, 'resume', { lease_generation: leaseGeneration })
  }

  async #change(address: ImportAddress, action: string, body: object): Promise<HistoryImportRecord> {
    return toRecord(await this.#request({ operation: `${action}_history_import`, path: importPath(address, `_${action}`), body }))
  }

  #request<Answer>(request: JsonRequest): Promise<Answer> {
    const signals = [this.#signal, request.signal].filter((signal) => signal !== undefined)
    return requestJson(HISTORY_IMPORT, { ...request, signal: AbortSignal.any(signals) })
  }
}

function importPath({ connectionId, importId }: ImportAddress, rest: string): string {
  return connectionPath(connectionId, `history_imports/${pathSegment(importId)}/${rest}`)
}

function toRecord(wire: ImessageHistoryImport): HistoryImportRecord {
  return {
    id: wire.id,
    connectionId: wire.connection_id,
    counterpartyHandle: wire.counterparty_handle,
    contactId: wire.contact_id,
    trigger: wire.trigger,
    triggerImessageMessageId: wire.trigger_imessage_message_id,
    rangeStart: wire.range_start,
    rangeEnd: wire.range_end,
    status: wire.status,
    statusReason: wire.status_reason,
    ownerPolicyRevision: wire.owner_policy_revision,
    organizationPolicyRevision: wire.organization_policy_revision,
    lastBatchSequence: wire.last_batch_sequence,
    acceptedCount: wire.accepted_count,
    replayedCount: wire.replayed_count,
    rejectedCount: wire.rejected_count,
    lastSourceSentAt: wire.last_source_sent_at,
    createdAt: wire.created_at,
    finishedAt: wire.finished_at
  }
}
