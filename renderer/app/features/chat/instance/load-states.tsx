import { Button, cn, Spinner } from '#packages/ui/index.ts'

export const LOAD_FAILURE = "Couldn't load this conversation."

export function ConversationSpinner() {
  return (
    <div className="flex flex-1 items-center justify-center">
      <Spinner />
    </div>
  )
}

interface LoadFailureProps {
  text?: string
  /** As one line above messages that were written since. */
  isLine?: boolean
  onRetry: () => void
}

export function LoadFailure({ text = LOAD_FAILURE, isLine = false, onRetry }: LoadFailureProps) {
  return (
    <div
      role="alert"
      className={cn('flex items-center justify-center gap-3 px-4 py-2 text-small text-secondary', !isLine && 'flex-1 flex-col')}
    >
      <p>{text}</p>
      <Button variant="outline" size="sm" data-testid="chat-history-hydration-retry" onClick={onRetry}>
        Retry
      </Button>
    </div>
  )
}
