import { useEffect, useLayoutEffect, useRef, useState, type RefObject, type UIEvent } from 'react'

const BOTTOM_THRESHOLD_PX = 24

interface Content {
  entries: unknown[]
  heightPx: number
  isPaused: boolean
}

/** Keeps a scrolling column at its end for as long as the reader leaves it there. The column has to report its scrolling to `onScroll`. */
export function useFollowNewest(column: RefObject<HTMLElement | null>, { entries, heightPx, isPaused }: Content) {
  const [isAtBottom, setIsAtBottom] = useState(true)
  // Rows are drawn in the very event that scrolls to them, before the state above has followed.
  const isStillAtBottom = useRef(true)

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

  function onScroll({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent): void {
    isStillAtBottom.current = scrollHeight - scrollTop - clientHeight <= BOTTOM_THRESHOLD_PX
    setIsAtBottom(isStillAtBottom.current)
  }

  return { isAtBottom, onScroll }
}

function scrollToEnd(element: HTMLElement): void {
  element.scrollTop = element.scrollHeight
}
