/*
 * Serves the history imports of one connection over HTTP. A shared helper takes a request's body
 * through its schema, finds the connection in the path, and hands the work to HistoryImports,
 * whose result becomes the JSON answer. Listing needs no body and goes straight to the same class.
 */
import { Hono, type Context } from 'hono'
import * as z from 'zod'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import { findConnection } from './connections.ts'
import { BatchSchema, CreateImportSchema, HistoryImports } from './history-imports.ts'

const IMPORTS = '/:connectionId/history_imports'

export function historyImportRoutes(records: Records): Hono<SignedInEnvironment> {
  // Built anew for each request, because HistoryImports reads the policies once, in its
  // constructor.
  const importsOf = (context: Context<SignedInEnvironment>) => new HistoryImports(records, findConnection(records, context))
  const answer =
    <Body>(schema: z.ZodType<Body>, work: (imports: HistoryImports, body: Body, importId: string) => object) =>
    async (context: Context<SignedInEnvironment>) => {
      const body = await readBody(context, schema)
      // The path for creating has no importId, and that work ignores the fallback.
      return context.json(work(importsOf(context), body, context.req.param('importId') ?? ''))
    }

  const create = answer(CreateImportSchema, (imports, request) => imports.create(request))
  const submit = answer(BatchSchema, (imports, batch, id) => imports.submit(id, batch))
  const resume = answer(z.strictObject({ lease_generation: z.int() }), (imports, body, id) => imports.resume(id, body.lease_generation))
  // Completing and cancelling carry no lease generation, and a body with any field at all is
  // refused.
  const complete = answer(z.strictObject({}), (imports, _, id) => imports.complete(id))
  const cancel = answer(z.strictObject({}), (imports, _, id) => imports.end(id, 'cancelled'))

  return new Hono<SignedInEnvironment>()
    .get(IMPORTS, (context) => context.json({ history_imports: importsOf(context).list() }))
    .post(IMPORTS, create)
    .post(`${IMPORTS}/:importId/batches`, submit)
    .post(`${IMPORTS}/:importId/_resume`, resume)
    .post(`${IMPORTS}/:importId/_complete`, complete)
    .post(`${IMPORTS}/:importId/_cancel`, cancel)
}
