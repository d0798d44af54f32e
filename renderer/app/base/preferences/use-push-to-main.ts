import { useEffect, useEffectEvent } from 'react'

/**
 * Hands a setting to the main process once it is known, and again whenever it changes. A failure is only logged, after the
 * warning: the next change tries again.
 */
export function usePushToMain<Value>(value: Value | undefined, push: (value: Value) => Promise<unknown>, warning: string): void {
  const send = useEffectEvent((known: Value) => void push(known).catch((error: unknown) => console.warn(warning, error)))
  useEffect(() => {
    if (value !== undefined) send(value)
  }, [value])
}
