import { useCallback, useState, type RefCallback } from 'react'

/** With less room than this for each step, in pixels, a stepper that sizes itself becomes a row of dots. */
export const MIN_WIDTH_PER_ITEM = 40
const GAP_BETWEEN_LABELS = 5

/** How wide a step's label may be. The labels share the line between neighbouring dots. */
export function calculateLabelWidth(
  position: number,
  totalItems: number,
  containerWidth: number,
  centerAlignMiddleItems = false
): number | '100%' {
  if (totalItems === 1) return containerWidth - 2
  if (containerWidth === 0) return '100%'
  const segment = containerWidth / (totalItems - 1)
  // Centred, the outer labels reach half as far. Otherwise the last label reaches back and shares its segment with the one before.
  const hasHalf = centerAlignMiddleItems ? position === 0 || position === totalItems - 1 : position >= totalItems - 2
  return (hasHalf ? segment / 2 : segment) - GAP_BETWEEN_LABELS
}

/** The width of the element that gets the reference, kept up to date; 0 until it has been laid out. */
export function useContainerWidth<E extends HTMLElement>(): [attach: RefCallback<E>, width: number] {
  const [width, setWidth] = useState(0)
  const attach = useCallback((element: E | null) => {
    if (!element) return
    const measure = () => setWidth(element.offsetWidth)
    measure()
    const resizes = new ResizeObserver(measure)
    resizes.observe(element)
    return () => resizes.disconnect()
  }, [])
  return [attach, width]
}
