import { log } from './auth-log.ts'

export const AUTH_EVENTS = { LOGIN_SUCCESS: 'login:success', LOGOUT: 'logout' } as const

type AuthEvent = (typeof AUTH_EVENTS)[keyof typeof AUTH_EVENTS]
/** Told whether the user has been signed out by an expiry, which is news to them. */
type AuthListener = (hasExpired: boolean) => void

/**
 * Signing in and out, for whoever keeps something of the signed-in user. The listeners are called in the order in which they
 * subscribed, and one that fails holds up none of the others: the next user would find what they had to clear.
 */
class AuthEmitter {
  readonly #listeners = { [AUTH_EVENTS.LOGIN_SUCCESS]: new Set<AuthListener>(), [AUTH_EVENTS.LOGOUT]: new Set<AuthListener>() }

  /** Returns what ends the subscription. */
  on(event: AuthEvent, listener: AuthListener): () => void {
    this.#listeners[event].add(listener)
    return () => void this.#listeners[event].delete(listener)
  }

  emit(event: AuthEvent, hasExpired = false): void {
    for (const listener of [...this.#listeners[event]]) {
      try {
        listener(hasExpired)
      } catch (error) {
        log.error('A listener of %s failed:', event, error)
      }
    }
  }
}

export const authEmitter = new AuthEmitter()
