import { useEffect, useState } from 'react'
import type { Subscribe } from '#shared/channels/auxiliary-bridges.ts'

/** What the main process has said last. The answer to the first question counts only when nothing newer has been pushed. */
export function usePushedState<T>(ask: () => Promise<T | null>, subscribe: Subscribe<T | null>): T | null {
  const [state, setState] = useState<T | null>(null)
  useEffect(() => {
    let awaitsAnswer = true
    const unsubscribe = subscribe((pushed) => {
      awaitsAnswer = false
      setState(pushed)
    })
    ask().then((answer) => awaitsAnswer && setState(answer), reportError)
    return () => {
      awaitsAnswer = false
      unsubscribe()
    }
  }, [ask, subscribe])
  return state
}
