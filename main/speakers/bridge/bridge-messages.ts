/*
 * Defines the line format spoken with the browser extension: it checks what comes in against a
 * schema and encodes what goes out. Incoming text becomes a typed message or undefined, so callers
 * need no error handling of their own.
 */
import * as z from 'zod'
import {
  BRIDGE_PROTOCOL_VERSION,
  MAX_BRIDGE_TEXT_LENGTH,
  type DesktopMessage,
  type ExtensionMessage
} from '#shared/speakers/bridge-protocol.ts'

export const MAX_BRIDGE_MESSAGE_BYTES = 65_536

const text = z.string().min(1).max(MAX_BRIDGE_TEXT_LENGTH)
const participantCount = z.int().min(0).max(10_000).nullable()
const message = z.object({ v: z.literal(BRIDGE_PROTOCOL_VERSION), observedAtMs: z.number().min(0) })

/**
 * The type field picks the one shape that is checked. Nullable fields must still be present, while
 * unknown extra fields are stripped and do not cause a rejection.
 */
const extensionMessageSchema = z.discriminatedUnion('type', [
  message.extend({
    type: z.literal('active-speaker-changed'),
    participantId: text.nullable(),
    participantName: text.nullable(),
    selfSpeaking: z.boolean(),
    layout: z.enum(['tab', 'pip']).nullable()
  }),
  message.extend({
    type: z.literal('meet-participants-changed'),
    selfParticipantIds: z.array(text).max(50),
    soleRemote: z.object({ participantId: text, participantName: text.nullable() }).nullable()
  }),
  message.extend({ type: z.literal('participant-count-changed'), participantCount }),
  message.extend({ type: z.literal('meeting-presence'), meetingCode: z.string().max(64).nullable(), participantCount }),
  message.extend({ type: z.literal('meeting-ended') })
])

export function parseExtensionMessage(line: string): ExtensionMessage | undefined {
  // The limit counts UTF-8 bytes, not characters, and is tested before any parsing work is done.
  if (Buffer.byteLength(line) > MAX_BRIDGE_MESSAGE_BYTES) return undefined
  try {
    return extensionMessageSchema.safeParse(JSON.parse(line)).data
  } catch {
    return undefined
  }
}

export function encodeDesktopMessage(desktopMessage: DesktopMessage): string {
  // JSON escapes line breaks inside strings, so the one added here is the only one and marks the
  // message's end.
  return `${JSON.stringify({ v: BRIDGE_PROTOCOL_VERSION, ...desktopMessage })}\n`
}
