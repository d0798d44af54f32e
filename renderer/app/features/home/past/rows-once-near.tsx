import { useEffect, useRef, useState, type ReactNode } from 'react'

/** Holds the place of so many rows, and draws them from the moment that they come near the view. */
export function RowsOnceNear({ count, isDrawnAtOnce, children }: { count: number; isDrawnAtOnce: boolean; children: ReactNode }) {
  const [isDrawn, setIsDrawn] = useState(isDrawnAtOnce)
  const place = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (isDrawn) return
    const watcher = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && setIsDrawn(true), { scrollMargin: '800px' })
    watcher.observe(place.current!)
    return () => watcher.disconnect()
  }, [isDrawn])
  // As high as the rows, so that the list is found where it was left.
  return isDrawn ? children : <li ref={place} aria-hidden style={{ height: `calc(var(--spacing) * 13 * ${count})` }} />
}
