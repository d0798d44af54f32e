import { useEffect, useState } from 'react'

/** Whether a condition has held for so long without a break, as a live value. */
export function useHasLasted(condition: boolean, durationMs: number): boolean {
  const [hasLasted, setHasLasted] = useState(false)
  useEffect(() => {
    if (!condition) return
    const timer = setTimeout(() => setHasLasted(true), durationMs)
    return () => {
      clearTimeout(timer)
      setHasLasted(false)
    }
  }, [condition, durationMs])
  return condition && hasLasted
}
