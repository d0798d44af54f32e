/*
 * Keeps one value in memory, in localStorage and in step with the components that use it. The
 * storage is read once, at creation; after that, set is what changes the value and tells the
 * listeners.
 */
import { useSyncExternalStore } from 'react'
import { readStoredText, removeStoredText, storeText } from '../../../base/storage/page-storage.ts'

/** One choice that is kept on this device. Null means that the user has made none. */
export function createStoredPreference<Value extends string | number>(key: string, parse: (stored: string | undefined) => Value | null) {
  let value = parse(readStoredText(localStorage, key))
  const listeners = new Set<() => void>()
  const get = () => value
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  return {
    get,
    subscribe,
    use: () => useSyncExternalStore(subscribe, get),
    set: (next: Value | null) => {
      value = next
      // Null removes the key, so the next load parses undefined and not the text 'null'.
      if (next === null) removeStoredText(localStorage, key)
      else storeText(localStorage, key, String(next))
      for (const listener of listeners) listener()
    }
  }
}
