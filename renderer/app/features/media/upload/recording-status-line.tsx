import type { ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'

interface RecordingStatusLineProps {
  icon: ReactNode
  tone?: 'default' | 'warning'
  action?: ReactNode
  /** Off for a text that changes too often to be read out. */
  live?: boolean
  decorativeIcon?: boolean
  children: ReactNode
}

/** The strip under a video that says where the video is kept. */
export function RecordingStatusLine({
  icon,
  tone = 'default',
  action,
  live = true,
  decorativeIcon = true,
  children
}: RecordingStatusLineProps) {
  const isWarning = tone === 'warning'
  return (
    <div
      className={cn(
        'flex min-h-11 w-full items-center gap-2 px-3 py-1.5 text-table-cell',
        isWarning ? 'bg-(--alert-warning-background) text-(--alert-warning-label)' : 'text-secondary'
      )}
    >
      <span aria-hidden={decorativeIcon || undefined} className="flex shrink-0 [&_svg]:size-4">
        {icon}
      </span>
      <div role={isWarning ? 'alert' : live ? 'status' : undefined} className="min-w-0 flex-1 tabular-nums">
        {children}
      </div>
      {action && <div className="shrink-0">{action}</div>}
    </div>
  )
}
