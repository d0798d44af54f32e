import { createContext, useContext, type Context, type ReactNode } from 'react'
import { createPortal } from 'react-dom'

type Slot = HTMLElement | null

// One context each, so that what fills one slot is left alone when another comes.
export const TopBarLeftSlotContext = createContext<Slot>(null)
export const TopBarCenterSlotContext = createContext<Slot>(null)
export const TopBarRightSlotContext = createContext<Slot>(null)

interface FillerProps {
  children: ReactNode
}

/** Shows its children at the left of the top bar for as long as it is mounted. */
export function TopBarLeft({ children }: FillerProps) {
  return useFilledSlot(TopBarLeftSlotContext, children)
}

/** Shows its children in the top bar, over the middle of the workspace. */
export function TopBarCenter({ children }: FillerProps) {
  return useFilledSlot(TopBarCenterSlotContext, children)
}

/** Shows its children at the right of the top bar. */
export function TopBarRight({ children }: FillerProps) {
  return useFilledSlot(TopBarRightSlotContext, children)
}

function useFilledSlot(slotContext: Context<Slot>, children: ReactNode): ReactNode {
  const slot = useContext(slotContext)
  return slot && createPortal(children, slot)
}
