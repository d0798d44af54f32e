import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Alert, AlertDescription, AlertTitle } from '#packages/ui/index.ts'

interface RecordingNoticeProps {
  title: string
  description: string
  /** Small buttons. Where there is no room for both, they give way to the words, the second first. */
  children?: ReactNode
}

/** Says what is the matter with a recording, in the two short lines for which the top bar has room. */
export function RecordingNotice({ title, description, children }: RecordingNoticeProps) {
  return (
    <Alert
      variant="warning"
      title={`${title}. ${description}`}
      className="flex w-auto min-w-0 gap-2 py-0.5 pr-1 pl-2.5 text-x-small leading-4"
    >
      <TriangleAlert className="shrink-0" />
      {/* In a narrow place the first may take both lines, and the second is out of sight. */}
      <div className="max-h-8 min-w-0 overflow-hidden pr-1.5">
        <AlertTitle className="@max-[16rem]:line-clamp-2">{title}</AlertTitle>
        <AlertDescription className="line-clamp-1 text-x-small leading-4">{description}</AlertDescription>
      </div>
      <div className="flex shrink-0 gap-2 empty:hidden @max-[22rem]:*:not-first:hidden @max-[16rem]:hidden">{children}</div>
    </Alert>
  )
}
