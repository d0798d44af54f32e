import { useCallback, useRef, useState } from 'react'

/** Says whether a task runs, and lets only one run at a time: a second is left out, not queued. */
export function useRunning(): [isRunning: boolean, run: (task: () => Promise<unknown>) => Promise<void>] {
  const [isRunning, setIsRunning] = useState(false)
  const isTaken = useRef(false)
  const run = useCallback(async (task: () => Promise<unknown>) => {
    if (isTaken.current) return
    setIsRunning((isTaken.current = true))
    try {
      await task()
    } finally {
      setIsRunning((isTaken.current = false))
    }
  }, [])
  return [isRunning, run]
}
