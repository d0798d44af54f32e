/*
 * Keeps the state of history imports, in which older texts of one conversation arrive in numbered
 * batches. An import starts active, takes batches 1, 2, 3 and so on, and ends as completed,
 * cancelled or revoked, after which it no longer changes. Progress lives in the import's record,
 * while the texts themselves go through takeMessage into their own table. The conversation is
 * judged again at the start, at every new batch and on resuming, since contacts and policies may
 * change in between.
 */
import { createHash, randomUUID } from 'node:crypto'
import * as z from 'zod'
import type { ImessageBatchAnswer, ImessageEligibility, ImessageHistoryImport } from '#packages/openapi-client/operations/index.ts'
import { conflict, invalid, notFound, Problem } from '../http/problem.ts'
import type { Records, Table } from '../storage/records.ts'
import { forbidden, requireRightToSend } from './connections.ts'
import { HandleSchema, normalizeHandle } from './handles.ts'
import { MessagesSchema, rejected, takeMessage, TimeSchema } from './messages.ts'
import { KNOWN_REVISIONS, Policies, policyStale } from './policies.ts'
import type { ConnectionRecord, HistoryImportRecord } from './text-records.ts'

export const CreateImportSchema = z.strictObject({
  counterparty_handle: HandleSchema,
  trigger: z.enum(['manual', 'automatic']),
  trigger_imessage_message_id: z.string().nullable(),
  range_start: TimeSchema.nullable(),
  lease_generation: z.int(),
  ...KNOWN_REVISIONS
})

/**
 * The sequence starts at 1, because a new record has 0 as its last batch.
 */
export const BatchSchema = z.strictObject({ batch_sequence: z.int().positive(), lease_generation: z.int(), messages: MessagesSchema })

/** The imports of one connection. Each runs under the policies that it began with, until it is resumed under newer ones. */
export class HistoryImports {
  readonly #records: Records
  readonly #table: Table<HistoryImportRecord>
  readonly #connection: ConnectionRecord
  readonly #policies: Policies

  constructor(records: Records, connection: ConnectionRecord) {
    this.#records = records
    this.#table = records.of('imessage_history_import')
    this.#connection = connection
    this.#policies = new Policies(records, connection)
  }

  /** Newest first. */
  list(): ImessageHistoryImport[] {
    // The table holds the imports of other connections too. Newest first rests on all() giving the
    // oldest first, and reversing touches just the array that filter has made.
    const own = this.#table.all().filter(({ connection_id }) => connection_id === this.#connection.id)
    return own.reverse().map(present)
  }

  /** A conversation has at most one active import, which a second request gets too. */
  create(request: z.output<typeof CreateImportSchema>): { history_import: ImessageHistoryImport; created: boolean } {
    const { trigger, trigger_imessage_message_id, range_start } = request
    requireRightToSend(this.#connection, request.lease_generation)
    // The client names the revisions that it decided by. If either has moved on, it must look at
    // the policy again before it starts an import.
    if (!this.#policies.areAt(request.known_owner_policy_revision, request.known_organization_policy_revision)) throw policyStale()
    const { eligible, reason, contact_id, normalized_value } = this.#judge(normalizeHandle(request.counterparty_handle))
    // An eligible verdict comes with a handle, so the second test serves to narrow the type for
    // the record below.
    if (!eligible || !normalized_value) throw forbidden('This conversation may not be synced', reason)
    const cause = this.#records.of('imessage_message').get(trigger_imessage_message_id ?? '')
    // A text that is not stored has no user_id to match, so it fails here just like one of another
    // user or contact.
    const isOwnCause = cause?.user_id === this.#connection.user_id && cause.contact_id === contact_id
    if (trigger === 'automatic' ? !isOwnCause : trigger_imessage_message_id !== null) {
      throw invalid('trigger_imessage_message_id: an automatic import, and no other, names a text with its contact')
    }

    // Handles are compared in normalised form, so another spelling finds the same import. The
    // trigger and range_start of the second request are then dropped in favour of those already
    // stored.
    const active = this.list().find(({ counterparty_handle, status }) => counterparty_handle === normalized_value && status === 'active')
    if (active) return { history_import: active, created: false }
    // The current revisions are written into the record, and submit later measures the policies
    // against them.
    const record = this.#table.put({
      id: randomUUID(),
      connection_id: this.#connection.id,
      counterparty_handle: normalized_value,
      contact_id,
      trigger,
      trigger_imessage_message_id,
      range_start,
      range_end: null,
      status: 'active',
      status_reason: null,
      ...this.#policies.revisions,
      last_batch_sequence: 0,
      accepted_count: 0,
      replayed_count: 0,
      rejected_count: 0,
      last_source_sent_at: null,
      created_at: new Date().toISOString(),
      finished_at: null,
      last_batch: null
    })
    return { history_import: present(record), created: true }
  }

  /**
   * The checks run from cheap answers to real work: an ended import, the lease, a repeat, the
   * sequence, the policies, and then the messages. A batch that fails a check stores no text and
   * leaves the sequence where it was.
   */
  submit(id: string, { batch_sequence, lease_generation, messages }: z.output<typeof BatchSchema>): ImessageBatchAnswer {
    const record = this.#find(id)
    const unchanged = { history_import: present(record), progress_recorded: false, results: [] }
    // An ended import is no error here. The sender gets its status back with progress_recorded
    // false, and learns from it to stop.
    if (record.status !== 'active') return unchanged
    requireRightToSend(this.#connection, lease_generation)
    // The digest covers the parsed messages, so the same moment written with another offset gives
    // the same digest.
    const digest = createHash('sha256').update(JSON.stringify(messages)).digest('hex')
    // A sender that lost the answer may send its last batch again and gets the stored results,
    // even if a policy has changed since. With 3 as the last batch, the same batch 3 is answered
    // from the record, a different batch 3 or a batch 5 is a conflict, and batch 4 is taken.
    if (batch_sequence === record.last_batch_sequence && digest === record.last_batch?.digest) {
      return { ...unchanged, results: record.last_batch.results }
    }
    if (batch_sequence !== record.last_batch_sequence + 1) throw conflict('This is not the next batch', { code: 'sequence_mismatch' })
    // These are the revisions kept in the import, not ones from the request. After a change of
    // policy, batches are refused until resume writes the new revisions.
    if (!this.#policies.areAt(record.owner_policy_revision, record.organization_policy_revision)) throw policyStale()
    // Equal revisions are not enough, since the contact, the user or the connection can change
    // without touching either policy.
    const verdict = this.#judge(record.counterparty_handle)
    if (!verdict.eligible) return { ...unchanged, history_import: this.end(id, 'revoked', verdict.reason) }

    // The lower limit is range_start and not the verdict's live_eligible_from, so an import can
    // bring texts from before sync was turned on. Null sets no limit.
    const admission = { userId: this.#connection.user_id, verdict, source: 'history_import', from: record.range_start }
    // A text of another conversation is rejected by itself, and the rest of the batch goes on.
    // Since texts are stored before the record moves on, a batch sent again after a failure in
    // between finds them as replayed and doesn't double them.
    const results = messages.map((message) =>
      normalizeHandle(message.counterparty_handle) === record.counterparty_handle
        ? takeMessage(this.#records, message, admission)
        : rejected(message, 'handle_mismatch')
    )
    const count = (wanted: string) => results.filter(({ outcome }) => outcome === wanted).length
    // The counts add up over all batches: 40 accepted so far and a batch of 45 accepted, 3
    // replayed and 2 rejected make 85 accepted. last_source_sent_at is that of the batch's last
    // message in the order sent, whatever its outcome.
    const next = this.#table.change(id, {
      last_batch_sequence: batch_sequence,
      accepted_count: record.accepted_count + count('accepted'),
      replayed_count: record.replayed_count + count('replayed'),
      rejected_count: record.rejected_count + count('rejected'),
      last_source_sent_at: messages.at(-1)?.sent_at ?? null,
      last_batch: { digest, results }
    })
    return { history_import: present(next), progress_recorded: true, results }
  }

  resume(id: string, generation: number): ImessageHistoryImport {
    const record = this.#find(id)
    requireRightToSend(this.#connection, generation)
    if (record.status !== 'active') throw notActive()
    const { eligible, reason } = this.#judge(record.counterparty_handle)
    // Resuming adopts both current revisions and leaves last_batch_sequence alone, so the next
    // batch carries on the numbering. A conversation that is no longer eligible ends the import
    // instead.
    return eligible ? present(this.#table.change(id, this.#policies.revisions)) : this.end(id, 'revoked', reason)
  }

  complete(id: string): ImessageHistoryImport {
    // Completing twice gives the same answer twice. An import that was cancelled or revoked keeps
    // that status through end, which is how the next line notices it.
    const ended = this.end(id, 'completed')
    if (ended.status !== 'completed') throw notActive()
    return ended
  }

  /** An import that has ended stays as it is. */
  end(id: string, status: 'completed' | 'cancelled' | 'revoked', status_reason: string | null = null): ImessageHistoryImport {
    const record = this.#find(id)
    if (record.status !== 'active') return present(record)
    const now = new Date().toISOString()
    // The stored batch can go, because submit answers for an ended import before it looks at
    // last_batch.
    return present(this.#table.change(id, { status, status_reason, range_end: now, finished_at: now, last_batch: null }))
  }

  #find(id: string): HistoryImportRecord {
    const record = this.#table.get(id)
    // An import of another connection is answered just like an id that does not exist.
    if (record?.connection_id !== this.#connection.id) throw notFound('There is no such import')
    return record
  }

  /** A policy that cannot be evaluated is no reason to end an import, nor to drop its messages. */
  #judge(handle: string | null): ImessageEligibility {
    const verdict = this.#policies.judge(handle)
    if (verdict.reason !== 'policy_unavailable') return verdict
    // Thrown rather than returned, because callers turn an ineligible verdict into a refusal or a
    // lasting end. The import stays active, and the same batch can be sent again later.
    throw new Problem(503, 'The sync policy cannot be evaluated just now', { details: { code: verdict.reason } })
  }
}

function notActive(): Problem {
  return conflict('The import has ended', { code: 'import_not_active' })
}

/**
 * The last batch serves repeats inside the backend and stays out of the answers.
 */
function present({ last_batch: _batch, ...record }: HistoryImportRecord): ImessageHistoryImport {
  return record
}
