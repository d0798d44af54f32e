import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { WithdrawnRequestError } from '../requests/request-json.ts'

export const log = logger.child({ service: 'ImessageConnectionLifecycle' })

/** The line ends with the error's name. A request that was withdrawn has not failed, so nothing is said of it. */
export function logFailure(error: unknown, line: string, ...values: number[]): void {
  if (!(error instanceof WithdrawnRequestError)) log.warn(line, ...values, errorName(error))
}
