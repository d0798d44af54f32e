import type { UserRecord } from '../storage/object-records.ts'

/** What a request handler finds in its context. */
export interface SignedInEnvironment {
  Variables: { user: UserRecord }
}
