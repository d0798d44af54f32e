import { useSyncExternalStore } from 'react'

/** Whether anybody can see this window. The browser goes on drawing a hidden one, so timers that redraw it have to rest. */
export function useInSight(): boolean {
  return useSyncExternalStore(followSight, () => document.documentElement.hasAttribute('data-in-sight'))
}

function followSight(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange)
  observer.observe(document.documentElement, { attributeFilter: ['data-in-sight'] })
  return () => observer.disconnect()
}
