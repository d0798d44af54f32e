import { RefreshCw } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, Button, cn } from '#packages/ui/index.ts'

/** Stands over a list that could not be read anew, and shows what it had. */
export function RefreshFailureBanner({ text, isRetrying, onRetry }: { text: string; isRetrying: boolean; onRetry(): void }) {
  return (
    <Alert className="flex justify-between gap-3 bg-secondary py-2 pr-2">
      {text}
      <Button variant="outline" size="sm" disabled={isRetrying} onClick={onRetry}>
        <RefreshCw aria-hidden className={cn(isRetrying && 'animate-spin')} />
        {translate('shared:actions.retry', 'Retry')}
      </Button>
    </Alert>
  )
}
