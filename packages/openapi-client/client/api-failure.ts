import type { KnownText } from '#packages/openapi-client/operations/index.ts'

export const NON_JSON_ERROR_BODY_MAX_LENGTH = 512

/** The backend's refusal: the fields of its answer, and its status. */
export interface ShapedApiError {
  status: number
  /** The answer's text when it was no JSON object. */
  error?: unknown
  detail?: unknown
  message?: unknown
  body?: { error_response_type?: KnownText<'CONFLICT' | 'NOT_FOUND'> }
  [field: string]: unknown
}

/** Why a call failed: the backend's refusal, or the exception that kept it from answering. */
export type ApiFailure = ShapedApiError | Error

export function shapeApiError(content: unknown, { status }: Response): ShapedApiError {
  if (typeof content === 'object' && content !== null) return { ...content, status }
  return { error: String(content).slice(0, NON_JSON_ERROR_BODY_MAX_LENGTH), status }
}

/** What the backend has answered. Throws when it refused or gave no answer. */
export function answerOf<T>({ data, error, response }: { data?: T; error?: unknown; response?: Response }): T {
  if (data) return data
  throw response ? shapeApiError(error, response) : error
}
