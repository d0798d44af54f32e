import { logger } from '../log/logger.ts'
import { captureException } from './error-reporting.ts'

/**
 * Keeps the app running when something fails that nobody waits for: ending the process would cut off a recording.
 * To be called once the app is up; what fails before that should stop the start.
 */
export function outliveStrayFailures(): void {
  process.on('uncaughtException', (error) => noteStrayFailure('Uncaught exception:', error))
  process.on('unhandledRejection', (reason) => noteStrayFailure('Unhandled rejection:', reason))
}

function noteStrayFailure(message: string, error: unknown): void {
  logger.error(message, error)
  captureException(error)
}
