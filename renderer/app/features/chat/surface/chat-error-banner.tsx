import { Button, TruncateText } from '#packages/ui/index.ts'

const ACTION = 'h-auto shrink-0 text-error underline'

/** Says why a turn failed. */
export function ChatErrorBanner({ error, onRetry, onDismiss }: { error: string; onRetry: () => void; onDismiss: () => void }) {
  return (
    <div role="alert" className="mx-4 flex items-center gap-3 border-t border-error py-2 text-table-cell text-error">
      <div className="min-w-0 flex-1">
        <TruncateText text={error} />
      </div>
      <Button variant="text" onClick={onRetry} className={ACTION}>
        Retry
      </Button>
      <Button variant="text" onClick={onDismiss} className={ACTION}>
        Dismiss
      </Button>
    </div>
  )
}
