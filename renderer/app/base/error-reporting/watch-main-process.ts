import { wait } from '../time/wait.ts'
import { withTimeout } from '../time/with-timeout.ts'
import { reportError } from './error-reporting.ts'

const ANSWER_LIMIT_MS = 10_000
const REST_MS = 5000

/**
 * Reports a main process that hangs, once until it answers again. Most of the page's questions wait for their answer without a
 * limit, and the main process cannot report itself.
 */
export async function watchMainProcess(): Promise<never> {
  for (;;) {
    // A failure is an answer too, and the main process reports its own.
    const answer = window.desktopBridge.auth.isAuthenticated().catch(() => undefined)
    await withTimeout(answer, ANSWER_LIMIT_MS).catch(() => reportError(new Error('The main process does not answer')))
    await answer
    await wait(REST_MS)
  }
}
