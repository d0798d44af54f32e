/*
 * Checks the shape of incoming texts and stores each text of a user once, whether it comes live or
 * through a history import. The caller brings the verdict and the earliest time, and takeMessage
 * answers with accepted, replayed or rejected.
 */
import * as z from 'zod'
import type { ImessageEligibility, ImessageMessageResult, ImessageWireMessage } from '#packages/openapi-client/operations/index.ts'
import type { Records } from '../storage/records.ts'
import { stableId } from '../team/stable-id.ts'
import type { TextMessageRecord } from './text-records.ts'

/** A time, brought into the one form in which times compare as texts. */
export const TimeSchema = z.iso.datetime({ offset: true }).transform((time) => new Date(time).toISOString())

const MessageSchema = z.strictObject({
  source_guid: z.string().min(1),
  direction: z.enum(['OUTBOUND', 'INBOUND']),
  counterparty_handle: z.string().min(1),
  sent_at: TimeSchema,
  body: z.string().nullable()
})

/**
 * At least one message, which submit relies on when it reads the last one.
 */
export const MessagesSchema = z.array(MessageSchema).min(1).max(50)

/**
 * Fields that must agree when a text comes again. The source is not among them, so a text taken
 * live and then imported is a replay.
 */
const COMPARED = ['direction', 'counterparty_handle', 'sent_at', 'body'] as const

/** By whose leave and on which road a message comes. */
export interface Admission {
  userId: string
  verdict: ImessageEligibility
  source: TextMessageRecord['ingest_source']
  /** An earlier message is refused. */
  from: string | null
}

/** Keeps a message that may be kept, once. */
export function takeMessage(
  records: Records,
  message: ImessageWireMessage,
  { userId, verdict, source, from }: Admission
): ImessageMessageResult {
  const { source_guid } = message
  const { eligible, reason, contact_id, normalized_value } = verdict
  if (!eligible || !contact_id || !normalized_value) return { ...rejected(message, 'not_eligible'), eligibility_reason: reason }
  // Both times must be in the form that TimeSchema makes, or comparing them as strings would go
  // wrong. A text sent exactly at the limit is taken.
  if (from !== null && message.sent_at < from) return rejected(message, 'too_early')

  // Made of user and source id, so a text sent again finds its own row, while another user's copy
  // gets a row of its own.
  const id = stableId(`text ${userId} ${source_guid}`)
  const activity_id = stableId(`activity ${id}`)
  // The normalised handle must come after the spread to replace the one sent, or another spelling
  // would count as a conflict.
  const row = { ...message, id, activity_id, user_id: userId, contact_id, counterparty_handle: normalized_value, ingest_source: source }
  const stored = records.of('imessage_message').get(id)
  // A stored text is not overwritten. The same source id with a changed body is rejected and names
  // body as the conflicting field.
  const conflicting_fields = stored ? COMPARED.filter((field) => stored[field] !== row[field]) : []
  if (conflicting_fields.length > 0) return { ...rejected(message, 'source_conflict'), conflicting_fields }
  if (!stored) records.of('imessage_message').put(row)
  const outcome = stored ? 'replayed' : 'accepted'
  return { source_guid, outcome, rejection: null, eligibility_reason: null, imessage_message_id: id, activity_id, conflicting_fields }
}

export function rejected({ source_guid }: ImessageWireMessage, rejection: string): ImessageMessageResult {
  return {
    source_guid,
    outcome: 'rejected',
    rejection,
    eligibility_reason: null,
    imessage_message_id: null,
    activity_id: null,
    conflicting_fields: []
  }
}

/** A person's texts, oldest first. */
export function messagesOf(records: Records, userId: string): TextMessageRecord[] {
  const all = records.of('imessage_message').all()
  // Filtering has made a new array, so sorting it leaves the table's order alone. Texts of the
  // same moment keep that order among themselves.
  return all.filter(({ user_id }) => user_id === userId).sort((one, other) => Date.parse(one.sent_at) - Date.parse(other.sent_at))
}
