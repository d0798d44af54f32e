import { useLayoutEffect, useState } from 'react'
import { observeSizes } from './observe-sizes.ts'

interface DockBackdropProps {
  container: HTMLElement
  chatSlot: HTMLElement
}

/** Lets the page fade away as it scrolls under the composer. */
export function DockBackdrop({ container, chatSlot }: DockBackdropProps) {
  const [controlHeight, setControlHeight] = useState(0)
  const [bottomInset, setBottomInset] = useState(0)
  useLayoutEffect(
    () =>
      observeSizes([container, chatSlot], () => {
        const slot = chatSlot.getBoundingClientRect()
        setControlHeight(slot.height)
        setBottomInset(Math.max(0, container.getBoundingClientRect().bottom - slot.bottom))
      }),
    [container, chatSlot]
  )
  return (
    <div aria-hidden className="absolute inset-x-0 bottom-0">
      {/* No blur: it would be worked out anew for each step of the recording's mark, at a twentieth of a core. */}
      <div className="box-content bg-linear-to-b to-(--background-primary) to-25% pt-3" style={{ height: controlHeight }} />
      <div className="bg-primary" style={{ height: bottomInset }} />
    </div>
  )
}
