/*
 * Draws grey blocks roughly where a page's heading, a row of controls and some lines of text would
 * be. It takes no props; `PageContainer` returns it in place of both head and body.
 */
import { Skeleton } from '../skeleton/skeleton.tsx'

/** Stands for a whole page that still loads. */
export function PageLoadingSkeleton() {
  return (
    <div className="p-6">
      <div className="mb-6 flex items-center gap-3">
        <Skeleton className="size-8" />
        <Skeleton className="h-8 w-64" />
      </div>
      <div className="mb-4 flex gap-2">
        <Skeleton className="h-7 w-24" />
        <Skeleton className="h-7 w-32" />
      </div>
      <div className="flex flex-col gap-4">
        <Skeleton className="h-4 w-full" />
        <Skeleton className="h-4 w-5/6" />
        <Skeleton className="h-4 w-4/5" />
      </div>
    </div>
  )
}
