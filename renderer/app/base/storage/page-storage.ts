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
