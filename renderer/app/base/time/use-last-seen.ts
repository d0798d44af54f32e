import { useState, useSyncExternalStore } from 'react'

/** The value as it was when the window was last in sight, so that nothing is worked out from it for nobody. */
export function useLastSeen<Value>(value: Value): Value {
  const isHidden = useSyncExternalStore(subscribe, () => document.hidden)
  const [seen, setSeen] = useState(value)
  if (!isHidden && seen !== value) setSeen(value)
  return isHidden ? seen : value
}

function subscribe(onChange: () => void): () => void {
  document.addEventListener('visibilitychange', onChange)
  return () => document.removeEventListener('visibilitychange', onChange)
}
