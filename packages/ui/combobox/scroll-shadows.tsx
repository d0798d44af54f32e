/*
 * Shows fading gradients over the top and bottom of a scrolling element, each visible only while
 * content lies beyond that edge. One effect measures the element and stores the result as state,
 * from which the render sets the opacity of the overlays.
 */
import { useEffect, useState, type RefObject } from 'react'
import { cn } from '../cn.ts'
import type { ComboboxListProps } from './combobox-props.ts'

interface ScrollShadowsProps {
  scroller: RefObject<HTMLElement | null>
  edges: ComboboxListProps['scrollShadow']
  /**
   * The effect lists this count only as a dependency: more or fewer rows change the scroll height
   * without a scroll or resize event.
   */
  rowCount: number
}

/** Shades the edges of a list beyond which it goes on. */
export function ScrollShadows({ scroller, edges = 'none', rowCount }: ScrollShadowsProps) {
  const [goesOn, setGoesOn] = useState({ above: false, below: false })

  useEffect(() => {
    const element = scroller.current
    if (edges === 'none' || !element) return
    const measure = () => {
      const { scrollTop, clientHeight, scrollHeight } = element
      // The pixel of slack absorbs fractional positions: with 300.5 scrolled, 200 visible and 501
      // in all, 500.5 is not below 500, so the end counts as reached.
      setGoesOn({ above: scrollTop > 0, below: scrollTop + clientHeight < scrollHeight - 1 })
    }
    measure()
    element.addEventListener('scroll', measure)
    window.addEventListener('resize', measure)
    return () => {
      element.removeEventListener('scroll', measure)
      window.removeEventListener('resize', measure)
    }
  }, [scroller, edges, rowCount])

  const shadow = 'pointer-events-none absolute inset-x-0 h-5 from-(--background-dark)/5 to-transparent transition-opacity'
  return (
    <>
      {(edges === 'top' || edges === 'both') && (
        <div aria-hidden className={cn(shadow, 'top-0 bg-linear-to-b', !goesOn.above && 'opacity-0')} />
      )}
      {(edges === 'bottom' || edges === 'both') && (
        <div aria-hidden className={cn(shadow, 'bottom-0 bg-linear-to-t', !goesOn.below && 'opacity-0')} />
      )}
    </>
  )
}
