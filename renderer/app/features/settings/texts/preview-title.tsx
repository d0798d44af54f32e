import type { ReactNode } from 'react'
import { Badge } from '#packages/ui/index.ts'

/** The title of a row whose feature is not finished yet. */
export function PreviewTitle({ children }: { children: ReactNode }) {
  return (
    <span className="flex items-center gap-2">
      {children}
      <Badge variant="secondary">Preview</Badge>
    </span>
  )
}
