import { useEffect, type RefObject } from 'react'

/** Brings the step around an element into view once it is asked for. In a low window the steps that are done fill the view. */
export function useStepInView(element: RefObject<HTMLElement | null>, isWanted: boolean): void {
  useEffect(() => {
    if (!isWanted) return
    // A page that has just been opened is scrolled to its top first.
    const frame = requestAnimationFrame(() => element.current?.closest('li')?.scrollIntoView({ block: 'nearest' }))
    return () => cancelAnimationFrame(frame)
  }, [element, isWanted])
}
