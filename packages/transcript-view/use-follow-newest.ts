import { useEffect, useLayoutEffect, useRef, useState, type RefObject, type UIEvent } from 'react'
import { usePrefersReducedMotion } from '#packages/ui/index.ts'

const BOTTOM_THRESHOLD_PX = 24
/** How much of the way to the end is left after each frame of a glide. */
const GLIDE_DECAY = 0.75

interface Content {
  entries: unknown[]
  /** Where it is known before the column is measured. */
  heightPx?: number
  isPaused?: boolean
}

/** Keeps a scrolling column at its end for as long as the reader leaves it there. The column has to report its scrolling to `onScroll`. */
export function useFollowNewest(column: RefObject<HTMLElement | null>, { entries, heightPx, isPaused = false }: Content) {
  const [isAtBottom, setIsAtBottom] = useState(true)
  // Rows are drawn in the very event that scrolls to them, before the state above has followed.
  const isStillAtBottom = useRef(true)
  const prefersReducedMotion = usePrefersReducedMotion()

  useLayoutEffect(() => {
    if (!isPaused && isStillAtBottom.current) scrollToEnd(column.current!)
  }, [column, entries, heightPx, isPaused])

  useEffect(() => {
    if (isPaused) return undefined
    const element = column.current!
    const resizes = new ResizeObserver(() => isStillAtBottom.current && scrollToEnd(element))
    resizes.observe(element)
    return () => resizes.disconnect()
  }, [column, isPaused])

  function onScroll({ currentTarget }: UIEvent): void {
    isStillAtBottom.current = distanceToEnd(currentTarget) <= BOTTOM_THRESHOLD_PX
    setIsAtBottom(isStillAtBottom.current)
  }

  function scrollToLatest(): void {
    const element = column.current!
    glideToEnd(element, prefersReducedMotion ? 0 : Math.min(distanceToEnd(element), element.clientHeight))
  }

  return { isAtBottom, onScroll, scrollToLatest }
}

function distanceToEnd({ scrollHeight, scrollTop, clientHeight }: Element): number {
  return scrollHeight - scrollTop - clientHeight
}

/** The end moves as rows are measured on the way, and the browser's own smooth scrolling would start over each time. */
function glideToEnd(element: HTMLElement, distance: number): void {
  element.scrollTop = element.scrollHeight - element.clientHeight - distance
  if (distance > 0) requestAnimationFrame(() => glideToEnd(element, Math.floor(distance * GLIDE_DECAY)))
}

function scrollToEnd(element: HTMLElement): void {
  element.scrollTop = element.scrollHeight
}
