/*
 * Turns a text from the gateway into a typed frame or a failure code with a detail. The checks
 * narrow step by step: valid JSON, an object, a string `type`, a known type, then the fields under
 * that type's schema. Each step relies on the one before, so their order matters.
 */
import { type ServerFrame, serverFrameSchemas } from './server-frames.ts'

export type DecodeFailureCode = 'malformed_json' | 'not_an_object' | 'missing_type' | 'unknown_type' | 'invalid_field'

export type ServerMessage = { ok: true; frame: ServerFrame } | { ok: false; code: DecodeFailureCode; detail: string }

/** Reads one text of the gateway. It never throws: a frame that breaks the protocol comes back as what is wrong with it. */
export function decodeServerMessage(text: string): ServerMessage {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return fail('malformed_json', 'frame is not valid JSON')
  }
  return decodeServerFrame(value)
}

function decodeServerFrame(value: unknown): ServerMessage {
  if (!isPlainObject(value)) return fail('not_an_object', 'frame is not a JSON object')
  if (typeof value.type !== 'string') return fail('missing_type', 'frame is missing its type discriminator')
  if (!isServerFrameType(value.type)) return fail('unknown_type', 'frame type is not a known server message type')
  return decodeFields(value.type, value)
}

function decodeFields(type: ServerFrame['type'], value: object): ServerMessage {
  const { success, data, error } = serverFrameSchemas[type].safeParse(value)
  if (success) return { ok: true, frame: data }
  const issue = error.issues[0]
  // Field messages are written to follow "<type>.", but those inside `language` are not, so they
  // are replaced by one fixed text.
  const problem = issue?.path[0] === 'language' ? 'language is malformed' : issue?.message
  return fail('invalid_field', `${type}.${problem}`)
}

function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/**
 * `hasOwn` keeps inherited names such as "toString" from passing as types and being used to look
 * up a schema.
 */
function isServerFrameType(type: string): type is ServerFrame['type'] {
  return Object.hasOwn(serverFrameSchemas, type)
}

function fail(code: DecodeFailureCode, detail: string): ServerMessage {
  return { ok: false, code, detail }
}
