import { useRef, type MouseEvent, type PointerEvent } from 'react'
import { useWindowEvents } from '../page/use-window-events.ts'

const DRAG_THRESHOLD_PX = 4

/**
 * Tells a click from a drag, for all buttons of the widget: each of them is also its handle. The main process moves the window. Just
 * after the buttons have changed, only a drag counts.
 */
export function useNubGesture(onDragChange: () => void, hasJustChanged: boolean) {
  const press = useRef<{ start: PointerEvent; element: Element; isDrag: boolean }>(undefined)
  const swallowsClick = useRef(false)

  // Several events can report the same release, so this may run more than once. The press is
  // cleared before the capture is released, because losing the capture calls it again, and that
  // second run must find nothing to end.
  function end(): void {
    const held = press.current
    press.current = undefined
    if (held?.element.hasPointerCapture(held.start.pointerId)) held.element.releasePointerCapture(held.start.pointerId)
    if (!held?.isDrag) return
    // The browser sends a click after the release of a drag; this flag makes the capture handler
    // drop it.
    swallowsClick.current = true
    window.recordingNubAPI.endDrag()
    onDragChange()
  }

  useWindowEvents({
    pointermove({ buttons, screenX, screenY, clientX, clientY }) {
      const held = press.current
      // No button is down any more, so the release was missed; the press ends here instead.
      if (buttons === 0) return end()
      if (!held || held.isDrag) return
      const { start } = held
      // The larger of the two distances counts, on the screen or within the page. A move of 3 px
      // across and 4 px down is 5 px and starts a drag, while exactly 4 px is still a click.
      const travel = Math.max(
        Math.hypot(screenX - start.screenX, screenY - start.screenY),
        Math.hypot(clientX - start.clientX, clientY - start.clientY)
      )
      if (travel <= DRAG_THRESHOLD_PX) return
      held.isDrag = true
      onDragChange()
      window.recordingNubAPI.startDrag()
    },
    pointerup: end,
    mouseup: end,
    pointercancel: end,
    lostpointercapture: end,
    blur: end
  })

  return {
    onPointerDown(event: PointerEvent): void {
      const element = (event.target as Element).closest('button')
      if (event.button !== 0 || !element) return
      element.setPointerCapture(event.pointerId)
      press.current = { start: event, element, isDrag: false }
      // A drag may end without a click, which would leave the flag set and swallow the next real
      // one.
      swallowsClick.current = false
    },
    // Runs in the capture phase, so stopping the event here keeps it from the button's own
    // handler.
    onClickCapture(event: MouseEvent): void {
      if (!swallowsClick.current && !hasJustChanged) return
      swallowsClick.current = false
      event.preventDefault()
      event.stopPropagation()
    }
  }
}
