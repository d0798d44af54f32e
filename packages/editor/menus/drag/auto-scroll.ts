/**
 * Runs a frame loop that scrolls while a drag rests near the top or bottom of the window. Dragover
 * events only record the pointer and the time; each frame turns them into a speed, multiplies it
 * by the time since the last frame and gives the distance to the nearest container with room left.
 * Aborting the returned controller ends the loop and removes the listeners together.
 */
const AUTO_SCROLL_EDGE_PX = 72
const AUTO_SCROLL_MAX_SPEED = 1000
const AUTO_SCROLL_MAX_FRAME_SECONDS = 0.05
const AUTO_SCROLL_IDLE_MS = 600

function isScrollableElement(element: Element): boolean {
  return ['auto', 'scroll', 'overlay'].includes(getComputedStyle(element).overflowY) && element.scrollHeight - element.clientHeight > 1
}

/** The nearest first. */
function getScrollableAncestors(element: Element): Element[] {
  const ancestors = new Set<Element>()
  for (let parent = element.parentElement; parent; parent = parent.parentElement) ancestors.add(parent)
  if (document.scrollingElement) ancestors.add(document.scrollingElement)
  return [...ancestors].filter(isScrollableElement)
}

/** In pixels a second, positive downwards. */
function getAutoScrollSpeed({ pointerY, viewportHeight }: { pointerY: number; viewportHeight: number }): number {
  // At 36 px from an edge this gives 1000 × (1 − 36 / 72) = 500. A pointer beyond the edge counts
  // as being on it.
  const speedAt = (distance: number) => AUTO_SCROLL_MAX_SPEED * Math.max(0, 1 - Math.max(distance, 0) / AUTO_SCROLL_EDGE_PX)
  return speedAt(viewportHeight - pointerY) || -speedAt(pointerY)
}

function scrollFirstAvailable(containers: Element[], delta: number): void {
  // The pixel of tolerance lets a container with a fractional end position count as full, so the
  // next one gets its turn.
  const container = containers.find(({ scrollTop, scrollHeight, clientHeight }) =>
    delta > 0 ? scrollTop < scrollHeight - clientHeight - 1 : scrollTop > 0
  )
  if (container) container.scrollTop += delta
}

/** Scrolls what holds the element while a drag is near the window's top or bottom, until the drag ends or the run is aborted. */
export function startAutoScroll(element: Element): AbortController {
  const run = new AbortController()
  const containers = getScrollableAncestors(element)
  let pointer: { y: number; time: number } | undefined
  let lastFrameTime: number | undefined

  function step(time: number) {
    if (run.signal.aborted) return
    // The first frame has no predecessor and yields 0 seconds. The cap keeps a stalled page from
    // jumping when frames resume.
    const seconds = Math.min((time - (lastFrameTime ?? time)) / 1000, AUTO_SCROLL_MAX_FRAME_SECONDS)
    lastFrameTime = time
    requestAnimationFrame(step)
    // The next frame is already requested, so a later dragover resumes the scrolling after an idle
    // spell.
    if (!pointer || time - pointer.time > AUTO_SCROLL_IDLE_MS) return
    const delta = getAutoScrollSpeed({ pointerY: pointer.y, viewportHeight: innerHeight }) * seconds
    if (delta !== 0) scrollFirstAvailable(containers, delta)
  }

  const options = { capture: true, passive: true, signal: run.signal }
  document.addEventListener('dragover', ({ clientY }) => (pointer = { y: clientY, time: performance.now() }), options)
  for (const type of ['dragend', 'drop']) document.addEventListener(type, () => run.abort(), options)
  requestAnimationFrame(step)
  return run
}
