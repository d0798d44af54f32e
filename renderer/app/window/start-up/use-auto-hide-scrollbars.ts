/*
 * Sets `data-scrolling` on an element while it scrolls and removes it 700 ms after its last scroll
 * event. The timers are kept by element, so several can be marked at once.
 */
import { useEffect } from 'react'

const SCROLLBAR_IDLE_DELAY_MS = 700

/** Marks whatever is being scrolled: scroll bars show only there. */
export function useAutoHideScrollbars(): void {
  useEffect(() => {
    const timers = new Map<Element, ReturnType<typeof setTimeout>>()

    // When the page itself scrolls, the target is the document, which is no `Element` and cannot
    // carry an attribute.
    const markScrolled = ({ target }: Event) => {
      const element = target instanceof Element ? target : document.scrollingElement
      if (!element) return
      element.setAttribute('data-scrolling', 'true')
      clearTimeout(timers.get(element))
      timers.set(
        element,
        setTimeout(() => {
          element.removeAttribute('data-scrolling')
          timers.delete(element)
        }, SCROLLBAR_IDLE_DELAY_MS)
      )
    }

    // Scroll events of elements do not bubble, so one listener here hears them only by capturing.
    document.addEventListener('scroll', markScrolled, { capture: true })
    return () => {
      document.removeEventListener('scroll', markScrolled, { capture: true })
      for (const timer of timers.values()) clearTimeout(timer)
    }
  }, [])
}
