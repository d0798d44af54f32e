import { LoaderCircle } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { useListEnd } from '../../../base/lists/use-list-end.ts'

interface LoadMoreSentinelProps {
  /** Whether a page may be asked for now. */
  isReady: boolean
  isLoading: boolean
  pageCount: number
  onReached(): void
}

/** The line at the end of a list, which asks for the next page when it comes into view. */
export function LoadMoreSentinel({ isReady, isLoading, pageCount, onReached }: LoadMoreSentinelProps) {
  const line = useListEnd({ isReady, loadedCount: pageCount, onReached })
  return (
    <div ref={line} aria-live="polite" className="flex h-10 items-center justify-center gap-2 text-caption text-secondary">
      {isLoading && (
        <>
          <LoaderCircle aria-hidden className="size-4 animate-spin" />
          {translate('desktop:home.past.loadingMore', 'Loading more meetings…')}
        </>
      )}
    </div>
  )
}
