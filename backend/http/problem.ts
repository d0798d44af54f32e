import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** A request that is answered with an error status, and what its sender can read from the answer. */
export class Problem extends Error {
  readonly status: ContentfulStatusCode
  readonly kind: string | undefined
  readonly details: object | undefined

  constructor(status: ContentfulStatusCode, message: string, { kind, details }: { kind?: string; details?: object } = {}) {
    super(message)
    this.status = status
    this.kind = kind
    this.details = details
  }
}

export function notFound(message: string): Problem {
  return new Problem(404, message, { kind: 'NOT_FOUND' })
}

export function conflict(message: string, details?: object): Problem {
  return new Problem(409, message, { kind: 'CONFLICT', details })
}

export function invalid(message: string): Problem {
  return new Problem(422, message, { kind: 'VALIDATION_ERROR' })
}

/** Answers a failure in the one form that clients of the backend read. */
export function answerFailure(error: unknown, context: Context): Response {
  if (!(error instanceof Problem)) {
    console.error(`${context.req.method} ${context.req.path} failed:`, error)
    return context.json({ detail: 'Internal server error' }, 500)
  }
  const { status, message, kind, details } = error
  return context.json({ detail: message, ...(kind && { body: { error_response_type: kind } }), ...(details && { details }) }, status)
}
