/*
 * Animates the sidebar's width between `widthPx` and 0, and keeps its content mounted until the
 * closing movement has ended.
 */
import { useState, type ReactNode } from 'react'

interface DockedSidebarProps {
  isVisible: boolean
  widthPx: number
  children: ReactNode
}

/** Makes room for the sidebar beside the page, and takes it back. */
export function DockedSidebar({ isVisible, widthPx, children }: DockedSidebarProps) {
  const [hasLeft, setHasLeft] = useState(!isVisible)
  // Set during render, so the content is back before the opening is painted. Closing leaves
  // `hasLeft` false until the transition ends.
  if (isVisible && hasLeft) setHasLeft(false)
  return (
    <div
      inert={!isVisible}
      onTransitionEnd={({ target, currentTarget }) => target === currentTarget && setHasLeft(!isVisible)}
      className="flex shrink-0 justify-end overflow-hidden transition-[width] duration-[220ms] ease-[cubic-bezier(0.4,0,0.2,1)]"
      style={{ width: isVisible ? widthPx : 0 }}
    >
      {!hasLeft && children}
    </div>
  )
}
