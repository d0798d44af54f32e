import { useSyncExternalStore } from 'react'
import { pageSettings } from '../page-settings.ts'

/** Whether the computer has the network that leads to the backend, as a live value. One on this machine needs none. */
export function useOnlineStatus(): boolean {
  return useSyncExternalStore(subscribe, () => navigator.onLine || pageSettings.webappUrl.startsWith('http://localhost:'))
}

function subscribe(onChange: () => void): () => void {
  const ending = new AbortController()
  for (const event of ['online', 'offline']) addEventListener(event, onChange, { signal: ending.signal })
  return () => ending.abort()
}
