/*
 * Translates messages between the shape of the local reader, the app's own shape and the
 * snake-case shape of the API, and the API's results back again. The functions only map fields and
 * keep no state.
 */
import type { LocalMessage } from '#native/messages/messages-reader.ts'
import type { ImessageMessageResult, ImessageWireMessage } from '#packages/openapi-client/operations/index.ts'

/** A message on its way from the Messages database to the backend. */
export interface SourceMessage {
  /**
   * The id of the local message. It goes out as source_guid and results carry the same field,
   * which ties a result to its message.
   */
  sourceGuid: string
  direction: 'INBOUND' | 'OUTBOUND'
  /**
   * Supplied by the caller for both directions, not taken from the local message.
   */
  counterpartyHandle: string
  sentAt: string
  body: string | null
}

/** What the backend has made of one message. */
export interface MessageResult {
  sourceGuid: string
  outcome: string
  rejection: string | null
  eligibilityReason: string | null
  imessageMessageId: string | null
  activityId: string | null
}

export function toSourceMessage({ id, isFromMe, createdAt, text }: LocalMessage, counterpartyHandle: string): SourceMessage {
  // The time becomes ISO text in UTC, and an invalid date makes toISOString throw. A null text
  // stays null.
  return { sourceGuid: id, direction: isFromMe ? 'OUTBOUND' : 'INBOUND', counterpartyHandle, sentAt: createdAt.toISOString(), body: text }
}

export function toWireMessage({ sourceGuid, direction, counterpartyHandle, sentAt, body }: SourceMessage): ImessageWireMessage {
  return { source_guid: sourceGuid, direction, counterparty_handle: counterpartyHandle, sent_at: sentAt, body }
}

export function toMessageResult(result: ImessageMessageResult): MessageResult {
  return {
    sourceGuid: result.source_guid,
    outcome: result.outcome,
    rejection: result.rejection,
    eligibilityReason: result.eligibility_reason,
    imessageMessageId: result.imessage_message_id,
    activityId: result.activity_id
  }
}
