import { X } from 'lucide-react'
import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { cn, IconButton } from '#packages/ui/index.ts'
import { DOCK_CONTROL_RADIUS_CLASS } from '../../dock-state/dock-layout.ts'
import { useOptionalDockSlot } from '../../dock-state/dock-slot-context.ts'

interface WaitingCardProps {
  label: string
  header: ReactNode
  onDismiss: () => void
  children: ReactNode
}

/** The frame of what the assistant waits for. In a low window its middle gives way, so that the buttons stay in sight. */
export function WaitingCard({ label, header, onDismiss, children }: WaitingCardProps) {
  const card = useRef<HTMLElement>(null)
  const { isChatExpanded, composerNode } = useOptionalDockSlot() ?? {}
  useLayoutEffect(() => {
    // It takes the composer's place. Whoever was there, or is nowhere, goes on in its own field. What is selected is about to be copied.
    const { activeElement } = document
    const isFree = (activeElement === document.body && !String(getSelection())) || composerNode?.contains(activeElement)
    if (isChatExpanded && isFree) card.current!.querySelector('textarea')?.focus({ preventScroll: true })
  }, [isChatExpanded, composerNode])

  return (
    <section
      ref={card}
      aria-label={label}
      className={cn(
        'flex max-h-[min(28rem,55vh)] min-h-0 flex-col gap-2 border bg-primary px-4 py-3 text-small shadow-xs',
        DOCK_CONTROL_RADIUS_CLASS
      )}
    >
      <header className="flex items-center gap-2">
        {header}
        <IconButton icon={X} variant="ghost" size="sm" aria-label="Dismiss" onClick={onDismiss} />
      </header>
      {children}
    </section>
  )
}
