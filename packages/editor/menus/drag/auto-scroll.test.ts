/*
 * Drives startAutoScroll by hand, with a fake clock and a stub that stores the requested frame
 * callback instead of running it. A drag nests two scrolling elements, sends one dragover and runs
 * a first frame that only sets the time base. Later frames then scroll by amounts that can be
 * worked out exactly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startAutoScroll } from './auto-scroll.ts'

let now = 0
let nextFrame: FrameRequestCallback | undefined

beforeEach(() => {
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => (nextFrame = callback))
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function frameAfter(milliseconds: number): void {
  now += milliseconds
  nextFrame?.(now)
}

function scroller(parent: Element, room: number): Element {
  const element = parent.appendChild(document.createElement('div'))
  element.style.overflowY = 'auto'
  return Object.defineProperties(element, { clientHeight: { value: 100 }, scrollHeight: { value: 100 + room } })
}

/** Starts a drag in two scrolling elements, with the pointer this far above the bottom of the window. */
function drag(distance: number, innerRoom = 1000) {
  // Element sizes are defined by hand, so the room to scroll is exactly the number given.
  const outer = scroller(document.body, 1000)
  const inner = scroller(outer, innerRoom)
  inner.scrollTop = 0
  startAutoScroll(inner.appendChild(document.createElement('p')))
  document.dispatchEvent(new MouseEvent('dragover', { clientY: innerHeight - distance }))
  frameAfter(0)
  return () => [inner.scrollTop, outer.scrollTop]
}

// At 36 px the speed is half of 1000, so 20 ms give 10 px; 200 ms are capped at 50 ms, and 601 ms
// without a dragover count as idle.
it.each([
  [0, 20, 20],
  [36, 20, 10],
  [72, 20, 0],
  [-50, 200, 50],
  [0, 601, 0]
])('%i px above the edge, a frame after %i ms scrolls by %i px', (distance, milliseconds, scrolled) => {
  const positions = drag(distance)
  frameAfter(milliseconds)
  expect(positions()).toEqual([scrolled, 0])
})

// The inner element takes 20 px and is full, the outer one takes the next 30, and the frame after
// the drop adds nothing.
it('goes on outside an element that is at its end, until the drop', () => {
  const positions = drag(0, 20)
  frameAfter(20)
  frameAfter(30)
  document.dispatchEvent(new Event('drop'))
  frameAfter(30)
  expect(positions()).toEqual([20, 30])
})
