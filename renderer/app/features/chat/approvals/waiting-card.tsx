import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '#packages/ui/index.ts'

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
      className="flex max-h-[min(28rem,55vh)] min-h-0 flex-col gap-2 rounded-card border bg-primary p-3 text-small shadow-xs"
    >
      <header className="flex items-center gap-2">
        {header}
        <IconButton icon={X} variant="ghost" size="sm" aria-label="Dismiss" onClick={onDismiss} />
      </header>
      {children}
    </section>
  )
}
