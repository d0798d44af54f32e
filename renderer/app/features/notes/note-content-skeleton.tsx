import { translate } from '#packages/i18n/index.ts'
import { cn, Skeleton } from '#packages/ui/index.ts'

interface NoteContentSkeletonProps {
  className?: string
  label?: string
  /** Without it, only screen readers get the label. */
  showLabel?: boolean
}

/** Stands where the text of a note or a meeting is about to be. */
export function NoteContentSkeleton({ className, label, showLabel = false }: NoteContentSkeletonProps) {
  return (
    <div role="status" aria-live="polite" aria-busy className={cn('flex flex-col gap-3 py-1', className)}>
      <p className={showLabel ? 'text-small text-secondary' : 'sr-only'}>{label ?? translate('desktop:notes.loading', 'Loading note')}</p>
      <Skeleton className="h-4 w-full" />
      <Skeleton className="h-4 w-11/12" />
      <Skeleton className="h-4 w-3/4" />
    </div>
  )
}
