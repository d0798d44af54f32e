import type { ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { DOCK_MAX_WIDTH_CLASS } from '../../dock-state/dock-layout.ts'
import { useOptionalDockSlot } from '../../dock-state/dock-slot-context.ts'

/** Holds what stands under the messages, in line with the composer in the dock's footer. */
export function ChatRowsColumn({ children }: { children: ReactNode }) {
  const slot = useOptionalDockSlot()
  return (
    <div className={cn('mx-auto flex min-h-0 w-full flex-col', DOCK_MAX_WIDTH_CLASS, slot?.composerNode && slot.isChatExpanded && 'px-1')}>
      {children}
    </div>
  )
}
