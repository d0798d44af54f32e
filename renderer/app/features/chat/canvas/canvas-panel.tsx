import { X } from 'lucide-react'
import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { IconButton } from '#packages/ui/index.ts'
import { ErrorBoundary } from '../../../base/error-reporting/error-boundary.tsx'
import { useOptionalDockSlot } from '../../dock-state/dock-slot-context.ts'

interface CanvasPanelProps {
  header: ReactNode
  /** Which of several things is shown. One that cannot be drawn breaks neither the next nor the dock. */
  contentKey?: string
  onClose: () => void
  /** What Escape does. Without it the key closes the dock, and outside of that the canvas. */
  onEscape?: () => void
  children: ReactNode
}

/** The frame of every canvas: a header that ends in the way back to the conversation. */
export function CanvasPanel({ header, contentKey, onClose, onEscape, children }: CanvasPanelProps) {
  const dock = useOptionalDockSlot()
  useEscape(onEscape ?? onClose, dock === null || (dock.isChatExpanded && onEscape !== undefined))
  return (
    <section aria-label="Canvas" className="mx-3 mb-3 flex min-h-0 flex-1 flex-col overflow-hidden rounded-container border">
      <div className="flex h-10 shrink-0 items-center gap-1 border-b pr-1 pl-3 text-table-cell font-medium">
        {header}
        <IconButton icon={X} variant="ghost" size="md" tooltip="Close canvas" onClick={onClose} />
      </div>
      <ErrorBoundary component="ChatCanvas" resetKey={contentKey}>
        {children}
      </ErrorBoundary>
    </section>
  )
}

function useEscape(act: () => void, isWanted: boolean): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // An open menu, or a chat's title that is being changed, has the key first. After that it is not the dock's, which would close.
    if (event.key !== 'Escape' || event.isComposing || document.querySelector('[role=dialog], [role=menu], [data-takes-escape]')) return
    event.stopPropagation()
    act()
  })
  useEffect(() => {
    if (!isWanted) return undefined
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [isWanted])
}
