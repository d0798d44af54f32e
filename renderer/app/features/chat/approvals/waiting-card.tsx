import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn, IconButton } from '#packages/ui/index.ts'
import { DOCK_CONTROL_RADIUS_CLASS } from '../../dock-state/dock-layout.ts'

interface WaitingCardProps {
  label: string
  header: ReactNode
  onDismiss: () => void
  children: ReactNode
}

/** The frame of what the assistant waits for. In a low window its middle gives way, so that the buttons stay in sight. */
export function WaitingCard({ label, header, onDismiss, children }: WaitingCardProps) {
  return (
    <section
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
