/*
 * Checks what a page sends over its socket and turns message content into the backend's own
 * content items in the same step. `ChatRooms` parses each text but "ping" with `ClientFrame`; a
 * frame that fits no variant makes the parse throw, and the page is told that it could not be
 * understood.
 */
import * as z from 'zod'
import { ViewContextType, type BackendContentItem } from '#packages/chat-core/model/index.ts'

const Fields = z.record(z.string(), z.unknown())

/**
 * A text item is rebuilt from its text, so extra keys vanish, while an annotation with an unknown
 * key is refused. `type` comes after the spread so that "ANNOTATION" replaces the lower-case name.
 */
const ContentItem = z.union([
  z.object({ type: z.literal('text'), text: z.string() }).transform(({ text }): BackendContentItem => ({ type: 'TEXT', text })),
  z
    .strictObject({
      type: z.literal('annotation'),
      excerpt: z.string().optional(),
      target: Fields.optional(),
      comment: z.string().optional()
    })
    .transform((annotation): BackendContentItem => ({ ...annotation, type: 'ANNOTATION' }))
])

/**
 * A bare string is short for one text item: "Hi" becomes `[{ type: 'TEXT', text: 'Hi' }]`.
 */
const Content = z.union([z.string().transform((text): BackendContentItem[] => [{ type: 'TEXT', text }]), z.array(ContentItem)])

const Page = z.strictObject({
  type: z.enum(ViewContextType),
  entity: z.strictObject({ id: z.string(), display_name: z.string() }).nullable()
})

/**
 * `Conversation.answer` writes the decision, reason or output onto the waiting request;
 * `modified_args` reach the assistant only inside the answer passed along.
 */
const Answer = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('tool_approved'), tool_name: z.string(), modified_args: Fields.nullable() }),
  z.strictObject({ type: z.literal('tool_denied'), tool_name: z.string(), reason: z.string().nullable() }),
  z.strictObject({ type: z.literal('external_tool_result'), tool_name: z.string(), output: z.unknown() })
])

/** All that a page may say to a chat room or an agent room, but for "ping". */
export const ClientFrame = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('user_message'),
    payload: z.strictObject({
      chat_id: z.string().optional(),
      messages: z.tuple([z.object({ role: z.literal('user'), content: Content })]),
      application_context: z.strictObject({ page: Page.nullable(), components: Fields, client_type: z.literal('desktop') }).nullable(),
      application_bindings: Fields.nullish(),
      message_request_id: z.string().min(1),
      mid_turn: z.literal(true).optional(),
      chat_source: z.string().optional()
    })
  }),
  z.strictObject({ type: z.literal('stop'), stream_id: z.string().optional() }),
  z.strictObject({
    type: z.literal('deferred_tool_response'),
    data: z.record(z.string(), Answer),
    agent_name: z.string(),
    stream_id: z.string(),
    message_request_id: z.string().optional()
  }),
  z.strictObject({ type: z.literal('session:refresh'), sessionCookie: z.string() })
])
/**
 * Inferred from the parsed result, so `content` is always a list here.
 */
export type ClientFrame = z.infer<typeof ClientFrame>
