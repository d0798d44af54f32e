/*
 * Takes in live texts from a connection and pages through the stored texts of one contact.
 * Ingesting checks the lease and the policy revisions once for the whole request, then judges and
 * stores text by text. Reading goes by the signed-in user rather than by a connection.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import type { ImessageContactMessagesPage, ImessageIngestAnswer } from '#packages/openapi-client/operations/index.ts'
import { invalid, notFound } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import { findConnection, requireRightToSend } from './connections.ts'
import { normalizeHandle } from './handles.ts'
import { messagesOf, MessagesSchema, takeMessage } from './messages.ts'
import { KNOWN_REVISIONS, Policies, policyStale } from './policies.ts'

const IngestSchema = z.strictObject({ lease_generation: z.int(), ...KNOWN_REVISIONS, messages: MessagesSchema })
const PageSchema = z.strictObject({ limit: z.coerce.number().int().min(1).max(100).default(50), cursor: z.string().optional() })

/** Takes new texts, each judged by itself. */
export function ingestRoute(records: Records): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>().post('/:connectionId/messages/_ingest', async (context) => {
    const body = await readBody(context, IngestSchema)
    const connection = findConnection(records, context)
    requireRightToSend(connection, body.lease_generation)
    const policies = new Policies(records, connection)
    // Refused as a whole, before any text is stored, if the client went by older policies.
    if (!policies.areAt(body.known_owner_policy_revision, body.known_organization_policy_revision)) throw policyStale()
    const results = body.messages.map((message) => {
      // A refusal stays with its own text and is reported in the results. This holds for an
      // unavailable policy too, which a history import answers with a 503 instead.
      const verdict = policies.judge(normalizeHandle(message.counterparty_handle))
      return takeMessage(records, message, { userId: connection.user_id, verdict, source: 'live', from: verdict.live_eligible_from })
    })
    return context.json({ connection_id: connection.id, ...policies.revisions, results } satisfies ImessageIngestAnswer)
  })
}

/** The asker's own texts with a contact. A cursor names the last one seen, so new texts shift no page. */
export function contactMessagesRoute(records: Records): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>().get('/:contactId/messages', (context) => {
    const contactId = context.req.param('contactId')
    if (!records.of('contact').get(contactId)) throw notFound('There is no such contact')
    // Query values arrive as strings, so limit is coerced: "20" becomes 20, and a missing one
    // becomes 50. Unknown parameters are refused.
    const { data: query } = PageSchema.safeParse(context.req.query())
    if (!query) throw invalid('The query takes a limit from 1 to 100 and a cursor')
    // messagesOf gives the oldest first, so the pages run from the newest back.
    const all = messagesOf(records, context.get('user').id)
      .filter(({ contact_id }) => contact_id === contactId)
      .reverse()
    // findIndex gives -1 for no match, which makes 0: the start when there is no cursor, and an
    // error when there is one. A cursor at index 49 starts the next page at 50.
    const start = all.findIndex(({ id }) => id === query.cursor) + 1
    if (query.cursor !== undefined && start === 0) throw invalid('cursor: is none of this contact’s')
    // With 120 texts and a limit of 50, the pages start at 0, 50 and 100. The third holds 20,
    // reaches the end, and so has a null next_cursor.
    const page = all.slice(start, start + query.limit)
    return context.json({
      contact_id: contactId,
      total_count: all.length,
      next_cursor: start + page.length < all.length ? (page.at(-1)?.id ?? null) : null,
      messages: page.map(({ user_id: _user, source_guid: _source, ...message }) => message)
    } satisfies ImessageContactMessagesPage)
  })
}
