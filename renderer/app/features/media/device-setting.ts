import { readStoredText } from '../../base/storage/page-storage.ts'

interface DeviceSetting<Value> {
  key: string
  /** Answers the default for a text that is missing or means nothing. */
  parse: (text: string | undefined) => Value
  /** The error's text when a choice cannot be stored. */
  failure: string
  /** Whether the page hears of a change, by the event named like the key with "-change". */
  isAnnounced?: boolean
}

/** A choice about meeting video that is kept in the page's storage. */
export function deviceSetting<Value extends string | number | boolean>({ key, parse, failure, isAnnounced }: DeviceSetting<Value>) {
  const changeEvent = `${key}-change`
  return {
    get: (): Value => parse(readStoredText(localStorage, key)),

    set: (value: Value): void => {
      try {
        localStorage.setItem(key, String(value))
      } catch {
        throw new Error(failure)
      }
      if (isAnnounced) window.dispatchEvent(new Event(changeEvent))
    },

    subscribe: (onChange: () => void): (() => void) => {
      // An event without a key says that another window has cleared the storage.
      const onStorage = (event: StorageEvent) => (event.key ?? key) === key && onChange()
      window.addEventListener(changeEvent, onChange)
      window.addEventListener('storage', onStorage)
      return () => {
        window.removeEventListener(changeEvent, onChange)
        window.removeEventListener('storage', onStorage)
      }
    }
  }
}
