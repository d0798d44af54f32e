import type { AuthSession } from '#shared/session/auth-session.ts'
import { wait } from '../time/wait.ts'
import { withTimeout } from '../time/with-timeout.ts'

const AUTH_CHECK_TIMEOUT_MS = 5000
const AUTH_CHECK_MAX_ATTEMPTS = 3
const AUTH_CHECK_RETRY_DELAY_MS = 500

interface SignInState {
  isAuthenticated: boolean
  session: AuthSession | null
}

const SIGNED_OUT: SignInState = { isAuthenticated: false, session: null }

/** Asks the main process who is signed in. Without an answer after several attempts, nobody is. */
export async function checkSignIn(signal: AbortSignal): Promise<SignInState> {
  for (let attempt = 1; attempt <= AUTH_CHECK_MAX_ATTEMPTS && !signal.aborted; attempt++) {
    try {
      return await askMainProcess()
    } catch (error) {
      console.error(`Failed to check auth status (${attempt}/${AUTH_CHECK_MAX_ATTEMPTS}):`, error)
      if (attempt < AUTH_CHECK_MAX_ATTEMPTS) await wait(AUTH_CHECK_RETRY_DELAY_MS)
    }
  }
  return SIGNED_OUT
}

async function askMainProcess(): Promise<SignInState> {
  const { auth } = window.desktopBridge
  const isAuthenticated = await withTimeout(auth.isAuthenticated(), AUTH_CHECK_TIMEOUT_MS)
  const session = isAuthenticated ? await withTimeout(auth.getSession(), AUTH_CHECK_TIMEOUT_MS) : null
  return { isAuthenticated, session }
}

/** A sign-in that came while the check was running is newer than a check that found nobody. */
export function shouldApplyStartupAuthResult({
  authenticated,
  liveLoginApplied
}: {
  authenticated: boolean
  liveLoginApplied: boolean
}): boolean {
  return authenticated || !liveLoginApplied
}
