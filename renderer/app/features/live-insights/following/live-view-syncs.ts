import { createSyncRegistry, type AgentViewEnvelope } from '#packages/live-insights/index.ts'

export interface Account {
  organizationId: string
  userId: string
}

/** The page's syncs: one for each backend, account and meeting. */
export const registry = createSyncRegistry()

/** The last view of each sync, for when the query cache has dropped it in the meantime. */
export const latestViews = new Map<string, AgentViewEnvelope | null>()

let signedInAccount: Account | null = null

export function noteSignedInAccount(account: Account): void {
  signedInAccount = account
}

export function isSignedInAccount({ organizationId, userId }: Account): boolean {
  return signedInAccount?.organizationId === organizationId && signedInAccount.userId === userId
}

export function clearLiveViewSyncs(): void {
  registry.clear()
  latestViews.clear()
  signedInAccount = null
}
