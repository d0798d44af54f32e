import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

/** Stands in a line of text, before what needs attention. */
export function WarningMark() {
  return <TriangleAlert aria-hidden className="mr-1.5 inline size-3.5 align-[-2px] text-warning" />
}

export function InlineNotice({ children }: { children: ReactNode }) {
  return (
    <p className="flex min-w-0 flex-1 gap-1.5 text-table-cell text-secondary">
      <TriangleAlert aria-hidden className="mt-0.5 size-3.5 shrink-0 text-warning" />
      <span className="min-w-0 wrap-anywhere">{children}</span>
    </p>
  )
}

/** Says that what the user just asked for has failed. */
export function FailureLine({ children }: { children: ReactNode }) {
  return (
    <p role="alert" className="text-table-cell text-error">
      {children}
    </p>
  )
}

export function ChangeFailed() {
  return <FailureLine>That change didn’t go through. Try again.</FailureLine>
}
