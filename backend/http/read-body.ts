/*
 * Reads a request's JSON and checks it against a schema, answering a wrong content type, broken
 * JSON or a mismatch with a 422 Problem.
 */
import type { Context } from 'hono'
import type * as z from 'zod'
import { invalid } from './problem.ts'

/** Reads a JSON body that has to have this form. */
export async function readBody<Schema extends z.ZodType>(context: Context, schema: Schema): Promise<z.output<Schema>> {
  // A schema that accepts undefined makes the body optional: an empty one then yields the schema's
  // default, whatever the content type.
  const absent = schema.safeParse(undefined)
  if (absent.success && !(await context.req.text())) return absent.data
  if (!context.req.header('content-type')?.startsWith('application/json')) throw invalid('The body has to be sent as application/json.')
  const body: unknown = await context.req.json().catch(() => {
    throw invalid('The body is not JSON.')
  })
  const result = schema.safeParse(body)
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw invalid(`${issue?.path.join('.') || 'body'}: ${issue?.message}`)
}
