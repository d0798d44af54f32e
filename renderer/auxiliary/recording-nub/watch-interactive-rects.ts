/*
 * Measures the marked elements of a surface and reports them as rectangles in the host window's
 * units. Each trigger, whether a resize, a DOM change or the end of an animation, measures
 * everything again and reports the full list, so a report replaces the one before it.
 */
import { RECORDING_NUB_HOST_HEIGHT, RECORDING_NUB_HOST_WIDTH, type InteractiveRect } from '#shared/windows/recording-nub.ts'

const INTERACTIVE_SELECTOR = '[data-floating-widget-interactive]'
const TOOLTIP_HALO = 8

/** Tells where the pointer counts as on the widget, now and after every change. Returns what ends that. */
export function watchInteractiveRects(surface: HTMLElement, report: (rects: InteractiveRect[]) => void): () => void {
  const measure = (): void => report(measuredInteractiveRects(surface))
  // The abort controller removes both event listeners at once when watching ends.
  const [resizes, changes, leaving] = [new ResizeObserver(measure), new MutationObserver(measure), new AbortController()]
  resizes.observe(surface)
  changes.observe(surface, { subtree: true, childList: true, attributes: true })
  // An animation can move a box without touching the DOM or the surface's size, so its end is
  // measured separately. Both events bubble up from the elements inside.
  for (const end of ['animationend', 'transitionend']) surface.addEventListener(end, measure, { signal: leaving.signal })
  measure()
  return () => {
    resizes.disconnect()
    changes.disconnect()
    leaving.abort()
  }
}

function measuredInteractiveRects(surface: HTMLElement): InteractiveRect[] {
  const root = surface.getBoundingClientRect()
  return [...surface.querySelectorAll(INTERACTIVE_SELECTOR)].flatMap((element) => {
    // Tooltips are grown by 8 page pixels on each side, before scaling.
    const halo = element.hasAttribute('data-floating-widget-tooltip') ? TOOLTIP_HALO : 0
    // A box without a usable area yields undefined, which becomes an empty list and drops out.
    return recordingNubNativeRect(element.getBoundingClientRect(), root, halo) ?? []
  })
}

/** A box in the window's own units, grown to whole ones and cut off at its sides. */
export function recordingNubNativeRect(box: DOMRect, root: DOMRect, halo: number): InteractiveRect | undefined {
  // Hidden elements have no size, and a root without size would mean dividing by zero below.
  if (Math.min(box.width, box.height, root.width, root.height) <= 0) return undefined
  // If the page is half as wide as the host, the scale is 2: a box from 10.3 to 20.2 without halo
  // becomes 20 to 41, rounded outwards to a width of 21.
  const [scaleX, scaleY] = [RECORDING_NUB_HOST_WIDTH / root.width, RECORDING_NUB_HOST_HEIGHT / root.height]
  const x = Math.max(0, Math.floor((box.left - root.left - halo) * scaleX))
  const y = Math.max(0, Math.floor((box.top - root.top - halo) * scaleY))
  const right = Math.min(RECORDING_NUB_HOST_WIDTH, Math.ceil((box.right - root.left + halo) * scaleX))
  const bottom = Math.min(RECORDING_NUB_HOST_HEIGHT, Math.ceil((box.bottom - root.top + halo) * scaleY))
  // A box wholly outside the window has its sides cross after clamping, and is dropped.
  return right > x && bottom > y ? { x, y, width: right - x, height: bottom - y } : undefined
}
