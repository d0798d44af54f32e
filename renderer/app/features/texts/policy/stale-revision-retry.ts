import { MESSAGE_PREFIX, type OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'

const POLICY_ERROR = new RegExp(String.raw`${MESSAGE_PREFIX}: \w+ \((\d{3})(?:, (\w+))?\)`)

/** What the backend answered to a refused request. Only the message of an error gets from the main process to the page. */
export function readSyncPolicyError(error: unknown): { status: number; code: string | null } | null {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  const found = POLICY_ERROR.exec(text)
  return found && { status: Number(found[1]), code: found[2] ?? null }
}

/** Makes a change, and once more if the policy has changed elsewhere meanwhile. */
export async function withStaleRevisionRetry({
  readRevision,
  mutate
}: {
  readRevision: (options: { fresh: boolean }) => Promise<number>
  mutate: (revision: number) => Promise<OwnerSyncPolicy>
}): Promise<OwnerSyncPolicy> {
  const revision = await readRevision({ fresh: false })
  try {
    return await mutate(revision)
  } catch (failure) {
    if (readSyncPolicyError(failure)?.status !== 409) throw failure
    return await mutate(await readRevision({ fresh: true }))
  }
}
