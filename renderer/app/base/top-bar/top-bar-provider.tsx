import { useState, type ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { TopBarCenterSlotContext, TopBarLeftSlotContext, TopBarRightSlotContext } from './top-bar-slots.tsx'
import { windowButtonsReserve } from './window-buttons-reserve.ts'
import { DRAG, NO_DRAG } from './window-drag.ts'

const TOP_BAR_RIGHT_INSET = 8
const CENTER_SLOT_TOP_OFFSET = 4
/** As the sidebar comes and goes. */
const GLIDE = 'transition-[left,translate] duration-[220ms] ease-[cubic-bezier(0.4,0,0.2,1)]'

interface TopBarProviderProps {
  /** Where the workspace begins, from the window's left edge. */
  paneLeftInsetPx?: number
  children: ReactNode
}

/** Draws the strip that lies over the top of the page, with three places that the page can fill. */
export function TopBarProvider({ paneLeftInsetPx = 0, children }: TopBarProviderProps) {
  const [left, setLeft] = useState<HTMLElement | null>(null)
  const [center, setCenter] = useState<HTMLElement | null>(null)
  const [right, setRight] = useState<HTMLElement | null>(null)
  const slot = cn('flex items-center empty:hidden', NO_DRAG)
  return (
    <TopBarLeftSlotContext value={left}>
      <TopBarCenterSlotContext value={center}>
        <TopBarRightSlotContext value={right}>
          <header
            className={cn('absolute top-0 left-0 z-30 flex h-12 items-center select-none', DRAG)}
            style={{ right: TOP_BAR_RIGHT_INSET }}
          >
            <div className="shrink-0" style={{ width: windowButtonsReserve() }} />
            {/* Without a sidebar under them, its controls are in line with those of the workspace. */}
            <div ref={setLeft} className={cn(slot, 'gap-1', GLIDE, paneLeftInsetPx === 0 && 'translate-y-2')} />
            <div className="flex-1" />
            <div ref={setRight} className={cn(slot, 'translate-y-2 gap-2 pr-2')} />
            <div
              ref={setCenter}
              className={cn(slot, 'absolute -translate-1/2 gap-2', GLIDE)}
              style={{
                // The bar ends before the window does, which moves its middle to the left of the workspace's.
                left: `calc(50% + ${(paneLeftInsetPx + TOP_BAR_RIGHT_INSET) / 2}px)`,
                top: `calc(50% + ${CENTER_SLOT_TOP_OFFSET}px)`
              }}
            />
          </header>
          {children}
        </TopBarRightSlotContext>
      </TopBarCenterSlotContext>
    </TopBarLeftSlotContext>
  )
}
