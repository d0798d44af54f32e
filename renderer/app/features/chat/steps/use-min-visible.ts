import { useEffect, useRef, useState } from 'react'

const MIN_VISIBLE_MS = 1000

/** True while something streams, and until it has been seen doing so for a second: quick steps would flicker. */
export function useMinVisibleStreaming(isStreaming: boolean): boolean {
  const [isHeld, setIsHeld] = useState(isStreaming)
  const startedAt = useRef(0)
  if (isStreaming && !isHeld) setIsHeld(true)
  useEffect(() => {
    if (isStreaming) startedAt.current = performance.now()
    if (isStreaming || !isHeld) return undefined
    const timer = setTimeout(() => setIsHeld(false), startedAt.current + MIN_VISIBLE_MS - performance.now())
    return () => clearTimeout(timer)
  }, [isStreaming, isHeld])
  return isHeld
}

/** The same for a tool call, except that a failure shows at once. Key the row by its call. */
export function useMinVisibleRunning(isRunning: boolean, isFinished: boolean): boolean {
  return useMinVisibleStreaming(isRunning) && (isRunning || isFinished)
}
