import { logger } from './log/logger.ts'

/**
 * Lets a promise run on by itself and logs its failure, which would otherwise end the process.
 * The label says what was tried: "resume the import" is logged as "Failed to resume the import:" with the error.
 */
export function detach(promise: Promise<unknown>, label: string): void {
  promise.catch((error: unknown) => logger.error('Failed to %s:', label, error))
}
