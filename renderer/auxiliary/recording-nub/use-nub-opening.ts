import { useEffect, useEffectEvent, useRef, useState, type FocusEvent } from 'react'
import type { NubSnapshot } from '#shared/windows/recording-nub.ts'
import { useWindowEvents } from '../page/use-window-events.ts'

const HOVER_LOCK_MS = 100
const EXIT_GRACE_MS = 32

/** Whether the widget is open: under the pointer, under the keyboard's focus, or while the main process docks it. */
export function useNubOpening({ mode, settling, dockExpanded }: NubSnapshot, isPointerPresent: boolean) {
  const widget = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [usesKeyboard, setUsesKeyboard] = useState(false)
  const isPointerInside = useRef(false)
  const lockedUntil = useRef(0)
  const closeTimer = useRef<number>(undefined)

  const [shownMode, setShownMode] = useState(mode)
  if (mode !== shownMode) {
    setShownMode(mode)
    setOpen(false)
  }

  const cancelClose = (): void => clearTimeout(closeTimer.current)
  const contains = (target: EventTarget | null): boolean => target instanceof Node && widget.current?.contains(target) === true

  function open(): void {
    if (settling) return
    cancelClose()
    if (!isOpen) lockedUntil.current = Date.now() + HOVER_LOCK_MS
    setOpen(true)
  }

  function scheduleClose(): void {
    cancelClose()
    const close = (): void => {
      const ownsFocus = usesKeyboard && document.hasFocus() && widget.current?.querySelector(':focus-visible')
      if (!isPointerInside.current && !ownsFocus) setOpen(false)
    }
    closeTimer.current = window.setTimeout(close, Math.max(EXIT_GRACE_MS, lockedUntil.current - Date.now()))
  }

  // Only the main process knows where the pointer rests: the page can get word of a movement late, when its window stands elsewhere.
  const followPresence = useEffectEvent(() => {
    isPointerInside.current = isPointerPresent
    if (settling) setOpen(false)
    else if (isPointerPresent) open()
    else scheduleClose()
  })
  // oxlint-disable-next-line react/set-state-in-effect -- the main process tells of the pointer, and closing waits for a timer
  useEffect(() => followPresence(), [isPointerPresent, settling])
  useEffect(() => () => clearTimeout(closeTimer.current), [])

  useWindowEvents({
    pointerdown: () => setUsesKeyboard(false),
    keydown: ({ key }) => key === 'Tab' && setUsesKeyboard(true),
    blur() {
      setUsesKeyboard(false)
      widget.current?.querySelector<HTMLElement>(':focus')?.blur()
      scheduleClose()
    }
  })

  return {
    isExpanded: settling ? dockExpanded === true : isOpen,
    usesKeyboard,
    open,
    cancelClose,
    widgetProps: {
      ref: widget,
      // Any movement counts as entering: a recording that starts closes the widget under a resting pointer.
      onMouseMove: () => isPointerPresent && open(),
      onMouseLeave: () => scheduleClose(),
      onFocus: () => usesKeyboard && open(),
      onBlur: ({ relatedTarget }: FocusEvent) => contains(relatedTarget) || scheduleClose()
    }
  }
}
