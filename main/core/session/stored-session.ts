import type { AuthSession } from '#shared/session/auth-session.ts'
import { setLogContextProvider } from '../log/main-log.ts'
import { secureStorage, settings } from '../storage.ts'
import { log } from './auth-log.ts'

/** Who is signed in, and for which organisation. */
export type Identity = Pick<AuthSession, 'userId' | 'orgId'>

/**
 * Keeps the session, with its token encrypted. All of it is there for the next reader at once, and the settings store writes it
 * in one go, so that nobody ever finds half a session.
 */
export function storeSession({ token, userId, orgId, userEmail }: AuthSession): void {
  if (!secureStorage().isEncryptionAvailable())
    throw new Error('Secure storage is not available on this system. Cannot store authentication tokens safely.')
  storeToken(token)
  settings().set('auth.userId', userId)
  settings().set('auth.orgId', orgId)
  settings().set('auth.userEmail', userEmail)
}

export function clearStoredSession(): void {
  for (const name of ['token', 'userId', 'orgId', 'userEmail', 'encrypted']) settings().delete(`auth.${name}`)
}

/** Whether a token is kept, be it readable at the moment or not. */
export function hasStoredToken(): boolean {
  return Boolean(settings().get('auth.token'))
}

/** The bearer token. It is decrypted anew for every reader, so a sign-out holds for the very next request. */
export function getToken(): string | undefined {
  const stored = settings().get('auth.token')
  if (typeof stored !== 'string' || stored === '') return undefined
  if (settings().get('auth.encrypted') === true) return decryptToken(stored)
  // An earlier version kept the token in the clear.
  if (secureStorage().isEncryptionAvailable()) storeToken(stored)
  return stored
}

export function getSession(): AuthSession | undefined {
  const token = getToken()
  if (!token) return undefined
  const identity = getIdentity()
  const userEmail = settings().get('auth.userEmail')
  if (identity && typeof userEmail === 'string') return { token, ...identity, userEmail }
  log.warn('Invalid session data - missing required fields')
  return undefined
}

/** Unlike the session, this needs no decrypting. */
export function getIdentity(): Identity | undefined {
  const userId = settings().get('auth.userId')
  const orgId = settings().get('auth.orgId')
  return typeof userId === 'string' && typeof orgId === 'string' ? { userId, orgId } : undefined
}

/** From now on the log intake learns with each line who is signed in at that moment. */
export function nameUserInLog(): void {
  // The document is opened here, since opening it may itself have something to log.
  const store = settings()
  setLogContextProvider(() => {
    const userId = store.get('auth.userId')
    const orgId = store.get('auth.orgId')
    if (typeof userId !== 'string') return {}
    return { usr: { id: userId }, ...(typeof orgId === 'string' && { org_id: orgId }) }
  })
}

function storeToken(token: string): void {
  settings().set('auth.token', secureStorage().encryptString(token).toString('base64'))
  settings().set('auth.encrypted', true)
}

function decryptToken(stored: string): string | undefined {
  if (!secureStorage().isEncryptionAvailable()) return undefined
  try {
    return secureStorage().decryptString(Buffer.from(stored, 'base64'))
  } catch (error) {
    log.error('Failed to decrypt token:', error)
    return undefined
  }
}
