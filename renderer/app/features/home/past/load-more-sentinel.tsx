import { LoaderCircle } from 'lucide-react'
import { useEffect, useEffectEvent, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'

interface LoadMoreSentinelProps {
  /** Whether a page may be asked for now. */
  isReady: boolean
  isLoading: boolean
  /** How much is loaded. A new watcher reports at once, so pages follow one another while the line stays in view. */
  pageCount: number
  onReached(): void
}

/** The line at the end of a list, which asks for the next page when it comes into view. */
export function LoadMoreSentinel({ isReady, isLoading, pageCount, onReached }: LoadMoreSentinelProps) {
  const line = useRef<HTMLDivElement>(null)
  const reached = useEffectEvent(onReached)
  useEffect(() => {
    if (!isReady) return
    const watcher = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && reached(), { threshold: 0.1 })
    watcher.observe(line.current!)
    return () => watcher.disconnect()
  }, [isReady, pageCount])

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
