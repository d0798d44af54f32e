import { useCallback, useLayoutEffect, useRef } from 'react'

/** The same function on every render, which calls the latest one given. Memoised children that get it need not redraw. */
export function useLatestCallback<Arguments extends unknown[], Result>(
  callback: (...args: Arguments) => Result
): (...args: Arguments) => Result {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback((...args) => latest.current(...args), [])
}
