import { reportError } from './error-reporting.ts'

/**
 * Lets a promise run on by itself; its failure is logged and reported.
 * The label says what was tried: "install the update" is logged as "Failed to install the update:" with the error.
 */
export function detach(promise: Promise<unknown>, label: string): void {
  promise.catch((error: unknown) => {
    console.error(`Failed to ${label}:`, error)
    reportError(error)
  })
}
