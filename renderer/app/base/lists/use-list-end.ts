import { useEffect, useEffectEvent, useRef } from 'react'

interface ListEnd {
  /** Whether a page may be asked for now. */
  isReady: boolean
  /** A new watcher reports at once, so pages follow one another while the end stays in view. */
  loadedCount: number
  onReached(): void
}

/** A reference for the last line of a list, which asks for the next page when it comes into view. */
export function useListEnd({ isReady, loadedCount, onReached }: ListEnd) {
  const line = useRef<HTMLDivElement>(null)
  const reached = useEffectEvent(onReached)
  useEffect(() => {
    if (!isReady) return
    const watcher = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && reached(), { threshold: 0.1 })
    watcher.observe(line.current!)
    return () => watcher.disconnect()
  }, [isReady, loadedCount])
  return line
}
