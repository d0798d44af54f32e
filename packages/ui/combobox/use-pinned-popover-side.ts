import { useCallback, useState } from 'react'

type Side = 'top' | 'bottom'

/** Keeps a popover on the side where it opened, while its content grows and shrinks. Its content gets the reference. */
export function usePinnedPopoverSide(): [attach: (content: HTMLElement | null) => (() => void) | undefined, side: Side | undefined] {
  const [side, setSide] = useState<Side>()
  const attach = useCallback((content: HTMLElement | null) => {
    if (!content) return undefined
    // The popover finds its place only after it has been drawn once.
    const frame = requestAnimationFrame(() => {
      const placed = content.dataset.side
      if (placed === 'top' || placed === 'bottom') setSide(placed)
    })
    return () => {
      cancelAnimationFrame(frame)
      setSide(undefined)
    }
  }, [])
  return [attach, side]
}
