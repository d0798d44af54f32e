import { useSyncExternalStore } from 'react'

/** Whether the computer is on a network, as a live value. */
export function useOnlineStatus(): boolean {
  return useSyncExternalStore(subscribe, () => navigator.onLine)
}

function subscribe(onChange: () => void): () => void {
  const ending = new AbortController()
  for (const event of ['online', 'offline']) addEventListener(event, onChange, { signal: ending.signal })
  return () => ending.abort()
}
