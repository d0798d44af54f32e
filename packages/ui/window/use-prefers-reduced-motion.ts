import { useSyncExternalStore } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'

/** Whether the user wants things to stand still, also when the setting changes later. */
export function usePrefersReducedMotion(): boolean {
  return useSyncExternalStore(watchSetting, () => window.matchMedia?.(QUERY).matches ?? false)
}

function watchSetting(onChange: () => void): () => void {
  const setting = window.matchMedia?.(QUERY)
  setting?.addEventListener('change', onChange)
  return () => setting?.removeEventListener('change', onChange)
}
