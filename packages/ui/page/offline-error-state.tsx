/*
 * Shows a fixed offline message with a button to try again. It neither checks the connection nor
 * retries by itself: the caller does the work in `onRetry` and reports it through `isRetrying`,
 * which disables the button meanwhile.
 */
import { WifiOff } from 'lucide-react'
import { Button } from '../button/button.tsx'

/** Stands for data that could not be loaded because the computer is offline. */
export function OfflineErrorState({ onRetry, isRetrying = false }: { onRetry: () => void; isRetrying?: boolean }) {
  return (
    <div className="flex flex-col items-center justify-center p-8 text-center">
      <WifiOff aria-hidden className="mb-4 size-12 text-secondary" />
      <h2 className="mb-2 text-x-large font-medium">You're offline</h2>
      <p className="mb-4 text-secondary">Check your internet connection and try again.</p>
      <Button onClick={onRetry} disabled={isRetrying}>
        {isRetrying ? 'Retrying...' : 'Try again'}
      </Button>
    </div>
  )
}
