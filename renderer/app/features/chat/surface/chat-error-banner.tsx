/*
 * Shows the error text in a bar with a button to try again and one to dismiss it. It holds no
 * state, so it stays until the parent stops drawing it.
 */
import { Button, TruncateText } from '#packages/ui/index.ts'

/**
 * Spread into both buttons so that they stay alike. `as const` keeps `variant` the literal 'text'
 * and not any string, so the spread can fit a prop that takes only certain names.
 */
const ACTION = { variant: 'text', className: 'h-auto shrink-0 text-error underline', 'data-leaves-keyboard': true } as const

/** Says why a turn failed. */
export function ChatErrorBanner({ error, onRetry, onDismiss }: { error: string; onRetry: () => void; onDismiss: () => void }) {
  return (
    <div role="alert" className="mx-4 flex items-center gap-3 border-t border-error py-2 text-table-cell text-error">
      <div className="min-w-0 flex-1">
        <TruncateText text={error} />
      </div>
      <Button {...ACTION} onClick={onRetry}>
        Retry
      </Button>
      <Button {...ACTION} onClick={onDismiss}>
        Dismiss
      </Button>
    </div>
  )
}
