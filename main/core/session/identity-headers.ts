import type { AuthSession } from '#shared/session/auth-session.ts'

/** What of a session the backend needs to know. */
export type ApiSession = Pick<AuthSession, 'token' | 'userId' | 'orgId'>

/** What a header carries in the same way everywhere. */
const PLAIN_TEXT = /^[\x21-\x7e]+$/

/** Tells the backend in whose name a request comes. */
export function accountHeaders({ token, userId, orgId }: ApiSession): Record<string, string> {
  return { Authorization: `Bearer ${token}`, 'x-kiroa-user-id': userId, 'x-kiroa-org-id': orgId }
}

/**
 * The same with the user's e-mail address, which only the requests of pages and of transcriptions carry. It may have letters that no
 * header takes; the backend knows the user without it.
 */
export function identityHeaders(session: AuthSession): Record<string, string> {
  const { userEmail } = session
  return { ...accountHeaders(session), ...(PLAIN_TEXT.test(userEmail) && { 'x-kiroa-user-email': userEmail }) }
}
