/** The signed-in session. The main process stores it; a page asks anew each time instead of keeping the token. */
export interface AuthSession {
  token: string
  userId: string
  orgId: string
  userEmail: string
}

/** Who has signed in, without the secret. */
export type SignedInUser = Omit<AuthSession, 'token'>
