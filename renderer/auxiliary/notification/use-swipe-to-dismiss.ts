import { useRef, useState, type PointerEvent } from 'react'
import { useWindowEvents } from '../page/use-window-events.ts'

const SWIPE_START_PX = 6
const SWIPE_DISMISS_PX = 96
const GREATEST_FADE = 0.65

/** A card can be pushed away to the right. The main process moves its window along. */
export function useSwipeToDismiss(id: string) {
  const press = useRef<{ origin: number; travel: number; isSwipe: boolean }>(undefined)
  const hasSwiped = useRef(false)
  /** None while the card is not in the user's hand. */
  const [progress, setProgress] = useState<number>()

  function end(dismiss: boolean): void {
    const isSwipe = press.current?.isSwipe
    press.current = undefined
    if (!isSwipe) return
    hasSwiped.current = true
    setProgress(undefined)
    window.notificationAPI?.swipeEnd(id, dismiss)
    if (dismiss) window.notificationAPI?.sendAction(id, 'dismiss')
  }

  useWindowEvents({
    pointermove({ buttons, screenX }) {
      const held = press.current
      if (!held) return
      if (buttons === 0) return end(false)
      held.travel = Math.max(0, screenX - held.origin)
      held.isSwipe ||= held.travel >= SWIPE_START_PX
      if (!held.isSwipe) return
      setProgress(Math.min(1, held.travel / SWIPE_DISMISS_PX))
      window.notificationAPI?.swipeMove(id, held.travel)
    },
    pointerup: () => end((press.current?.travel ?? 0) >= SWIPE_DISMISS_PX),
    pointercancel: () => end(false),
    blur: () => end(false),
    // The card travels with the pointer, so a swipe that began on a button ends on it. It must not start a recording.
    click(event) {
      if (hasSwiped.current) event.stopPropagation()
      hasSwiped.current = false
    }
  })

  return {
    opacity: 1 - GREATEST_FADE * (progress ?? 0),
    isSettling: progress === undefined,
    onPointerDown: ({ button, screenX }: PointerEvent): void => {
      hasSwiped.current = false
      if (button === 0) press.current = { origin: screenX, travel: 0, isSwipe: false }
    }
  }
}
