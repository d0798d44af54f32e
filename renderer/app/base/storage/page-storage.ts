import { isRecord, parseJson } from './json.ts'

/** A stored text. A storage that fails holds nothing: it must never cost the user a page. */
export function readStoredText(storage: Storage, key: string): string | undefined {
  try {
    return storage.getItem(key) ?? undefined
  } catch {
    return undefined
  }
}

/** Stores a text where that is possible. */
export function storeText(storage: Storage, key: string, text: string): void {
  try {
    storage.setItem(key, text)
  } catch {
    // Everything stored here can be done without.
  }
}

/** Removes a stored text where that is possible. */
export function removeStoredText(storage: Storage, key: string): void {
  try {
    storage.removeItem(key)
  } catch {
    // A storage that fails holds nothing.
  }
}

/** What is stored as JSON, unchecked. Undefined when there is nothing that can be read. */
export function readStoredJson(storage: Storage, key: string): unknown {
  return parseJson(readStoredText(storage, key))
}

/** The members of a stored object. Anything else, a list too, has none. */
export function membersOf(stored: unknown): Record<string, unknown> {
  return isRecord(stored) ? stored : {}
}
