/*
 * Keeps an element's rectangle within the window up to date, by giving `useMeasurement` a way to
 * read it and the events to watch. The element is looked up anew at each reading.
 */
import type { RefObject } from 'react'
import { useMeasurement } from './use-measurement.ts'

const EMPTY_RECT = { x: 0, y: 0, width: 0, height: 0, top: 0, right: 0, bottom: 0, left: 0 }

interface ElementRectOptions {
  /** An element, its selector or its reference. The page's body when left out. */
  element?: Element | string | RefObject<Element | null>
  enabled?: boolean
  throttleMs?: number
  useResizeObserver?: boolean
}

export function useElementRect({ element = 'body', enabled, throttleMs = 100, useResizeObserver = true }: ElementRectOptions = {}) {
  const find = () =>
    typeof element === 'string' ? document.querySelector(element) : element instanceof Element ? element : element.current

  return useMeasurement({
    initial: EMPTY_RECT,
    enabled,
    throttleMs,
    // `toJSON` makes a plain object, because `useMeasurement` compares by `Object.keys`, which
    // finds nothing on a `DOMRect`.
    read: (): typeof EMPTY_RECT => find()?.getBoundingClientRect().toJSON() ?? EMPTY_RECT,
    watch(update, signal) {
      for (const type of ['scroll', 'resize']) window.addEventListener(type, update, { passive: true, signal })
      // The observer gets the element that exists when watching starts.
      const observed = useResizeObserver && find()
      if (!observed) return
      const observer = new ResizeObserver(update)
      observer.observe(observed)
      // The signal removes the window listeners by itself, but an observer must be disconnected by
      // hand.
      signal.addEventListener('abort', () => observer.disconnect())
    }
  })
}
