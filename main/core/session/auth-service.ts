import { EventEmitter } from 'node:events'
import { refuseCalls } from '../channels/refuse-calls.ts'
import { logger } from '../log/logger.ts'

/** Signing in and out, for whoever keeps something of the signed-in user. */
export const authEvents = new EventEmitter<{ LOGIN_SUCCESS: []; LOGOUT: [] }>()

/** Knows who is signed in. Nobody can sign in yet. */
class AuthService {
  handleAuthCallback(_url: string): Promise<void> {
    logger.warn('A sign-in link came, but signing in is not available')
    return Promise.resolve()
  }
}

export const authService = new AuthService()

export function registerAuthHandlers(): void {
  refuseCalls('auth')
}
