import { useLayoutEffect, useState, type RefObject } from 'react'

const OVERSCAN = 5

/** Which rows of a long list are in view, with a few more on each side. All rows are equally high, so only the list is measured. */
export function useVirtualRows(scroller: RefObject<HTMLElement | null>, rowCount: number, rowHeight: number): number[] {
  const [range, setRange] = useState({ start: 0, end: 0 })

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      const start = Math.max(0, Math.floor(element.scrollTop / rowHeight) - OVERSCAN)
      const end = Math.min(rowCount, Math.ceil((element.scrollTop + element.clientHeight) / rowHeight) + OVERSCAN)
      setRange((current) => (current.start === start && current.end === end ? current : { start, end }))
    }
    measure()
    const resizes = new ResizeObserver(measure)
    resizes.observe(element)
    element.addEventListener('scroll', measure)
    return () => {
      resizes.disconnect()
      element.removeEventListener('scroll', measure)
    }
  }, [scroller, rowCount, rowHeight])

  return Array.from({ length: Math.max(0, Math.min(range.end, rowCount) - range.start) }, (_, index) => range.start + index)
}

/** Scrolls a list of equally high rows to one of them: to the middle, or just far enough to show it. */
export function scrollToRow(scroller: HTMLElement, row: number, rowHeight: number, align: 'auto' | 'center'): void {
  const top = row * rowHeight
  const lowestScroll = top + rowHeight - scroller.clientHeight
  if (align === 'center') scroller.scrollTop = (top + lowestScroll) / 2
  else scroller.scrollTop = Math.min(top, Math.max(lowestScroll, scroller.scrollTop))
}
