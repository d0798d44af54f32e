import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '#packages/ui/index.ts'
import { ErrorBoundary } from '../../../base/error-reporting/error-boundary.tsx'

interface CanvasPanelProps {
  header: ReactNode
  /** Which of several things is shown. One that cannot be drawn breaks neither the next nor the dock. */
  contentKey?: string
  onClose: () => void
  children: ReactNode
}

/** The frame of every canvas: a header that ends in the way back to the conversation. */
export function CanvasPanel({ header, contentKey, onClose, children }: CanvasPanelProps) {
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
