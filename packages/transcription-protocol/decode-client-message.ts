import type * as z from 'zod'
import { type ClientFrame, finalizeFrameSchema, startFrameSchema } from './client-frames.ts'
import type { ProtocolErrorCode } from './error-codes.ts'
import { PROTOCOL_VERSION } from './protocol-constants.ts'

export type ClientMessage = { ok: true; frame: ClientFrame } | { ok: false; code: ProtocolErrorCode; detail: string }

/**
 * Reads one text of a client as a gateway does, which trusts nothing. What breaks the protocol comes back as the error code to
 * answer, with a detail for the gateway's own log. Whether the frame fits the moment is for the gateway to judge.
 */
export function decodeClientMessage(text: string): ClientMessage {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return { ok: false, code: 'invalid_command', detail: 'frame is not valid JSON' }
  }
  const type = fieldOf(value, 'type')
  if (type === 'start') {
    if (fieldOf(value, 'protocol_version') !== PROTOCOL_VERSION)
      return { ok: false, code: 'unsupported_protocol', detail: `start.protocol_version must be ${PROTOCOL_VERSION}` }
    return check(startFrameSchema, value, 'invalid_start')
  }
  if (type === 'finalize') return check(finalizeFrameSchema, value, 'invalid_command')
  return { ok: false, code: 'invalid_command', detail: 'frame type is not a known client message type' }
}

function check(schema: z.ZodType<ClientFrame>, value: unknown, code: ProtocolErrorCode): ClientMessage {
  const { success, data, error } = schema.safeParse(value)
  if (success) return { ok: true, frame: data }
  const issue = error.issues[0]
  return { ok: false, code, detail: `${issue?.path.join('.') || 'frame'}: ${issue?.message}` }
}

function fieldOf(value: unknown, field: string): unknown {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[field] : undefined
}
