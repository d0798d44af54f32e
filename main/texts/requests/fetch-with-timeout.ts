import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'

const log = logger.child({ service: 'ImessageRequestTimeout' })

export class ImessageRequestTimeoutError extends Error {
  override name = 'ImessageRequestTimeoutError'
}

interface TimedRequest {
  operation: string
  timeoutMs: number
  retries: number
  /** One attempt, which is given up after that time. */
  request: (timeoutMs: number) => Promise<Response>
}

/** Tries again only after a time-out. Any response is the answer, whatever its status. */
export async function fetchWithTimeout({ operation, timeoutMs, retries, request }: TimedRequest): Promise<Response> {
  for (let attempt = 1; attempt <= retries + 1; attempt++) {
    try {
      return await request(timeoutMs)
    } catch (error) {
      if (!['TimeoutError', 'AbortError'].includes(errorName(error))) throw error
      log.warn('%s timed out after %dms (attempt %d of %d)', operation, timeoutMs, attempt, retries + 1)
    }
  }
  throw new ImessageRequestTimeoutError(`${operation} timed out after ${timeoutMs / 1000}s`)
}
