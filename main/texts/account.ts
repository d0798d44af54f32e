import { getIdentity, type Identity } from '../core/session/stored-session.ts'
import { settings } from '../core/storage.ts'

/** Names the signed-in account; undefined while there is none. */
export function currentAccount(): string | undefined {
  const identity = getIdentity()
  return identity && `${identity.orgId}.${identity.userId}`
}

/** Whether a stored owner is the one who is signed in. */
export function isSignedInAccount(stored: unknown): boolean {
  const identity = getIdentity()
  const owner = stored as Partial<Identity> | undefined
  return identity !== undefined && owner?.userId === identity.userId && owner.orgId === identity.orgId
}

/** A setting that each account has for itself. Without an account it reads as empty and is not written. */
interface AccountSetting<T> {
  read(): T
  write(value: T): void
}

export function accountList<T>(key: string): AccountSetting<T[]> {
  return accountSetting(key, (stored) => (Array.isArray(stored) ? (stored as T[]) : []))
}

export function accountMap(key: string): AccountSetting<Record<string, string>> {
  return accountSetting(key, (stored) => (stored instanceof Object && !Array.isArray(stored) ? (stored as Record<string, string>) : {}))
}

function accountSetting<T extends object>(key: string, shape: (stored: unknown) => T): AccountSetting<T> {
  return {
    read: () => shape(currentAccount() && settings().get(`${key}.${currentAccount()}`)),
    write(value) {
      if (currentAccount()) settings().set(`${key}.${currentAccount()}`, value)
    }
  }
}
