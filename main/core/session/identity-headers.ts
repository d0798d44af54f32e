import type { AuthSession } from '#shared/session/auth-session.ts'

/** What a header carries in the same way everywhere. */
const PLAIN_TEXT = /^[\x21-\x7e]+$/

/**
 * Tells the backend in whose name a request comes. An e-mail address may have letters that no header takes; the backend knows the
 * user without it.
 */
export function identityHeaders({ token, userId, orgId, userEmail }: AuthSession): Record<string, string> {
  return {
    Authorization: `Bearer ${token}`,
    'x-kiroa-user-id': userId,
    'x-kiroa-org-id': orgId,
    ...(PLAIN_TEXT.test(userEmail) && { 'x-kiroa-user-email': userEmail })
  }
}
