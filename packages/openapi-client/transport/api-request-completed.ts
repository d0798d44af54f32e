/*
 * Turns a finished request into the props of an event. Status and method are first brought down to
 * a fixed range of values, and the outcome is then read from the cleaned status, so that 0 and
 * `network_error` go together.
 */
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { getServiceArea } from './service-area.ts'

const MAX_DURATION_MS = 24 * 60 * 60 * 1000

const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS']

export interface CompletedRequest {
  url: string
  method?: string
  /** Absent when the main process did not answer. */
  response?: Pick<ApiFetchResponse, 'status' | 'isNetworkError'>
  durationMs: number
}

/** What the event about a request says of it. */
export function buildApiRequestCompletedProps({ url, method, response, durationMs }: CompletedRequest) {
  const status = response?.isNetworkError ? 0 : toStatusCode(response?.status)
  return {
    outcome: status === 0 ? 'network_error' : status >= 400 ? 'http_error' : 'success',
    status_code: status,
    method: normalizeMethod(method),
    duration_ms: Number.isFinite(durationMs) ? Math.min(Math.max(Math.round(durationMs), 0), MAX_DURATION_MS) : 0,
    service_area: getServiceArea(url)
  }
}

/**
 * A missing status and one outside 100 to 599 both give 0: 700 counts as no answer.
 */
function toStatusCode(status = 0): number {
  return Number.isInteger(status) && status >= 100 && status <= 599 ? status : 0
}

/**
 * Without a method a request is a GET, as in `fetch`.
 */
function normalizeMethod(method = 'GET'): string {
  const known = method.toUpperCase()
  return METHODS.includes(known) ? known : 'OTHER'
}
