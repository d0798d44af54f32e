import { CircleAlert } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, AlertTitle, Button } from '#packages/ui/index.ts'

interface NoteAlertProps {
  variant: 'destructive' | 'warning'
  title: string
  description?: string
  retryLabel?: string
  onRetry?: () => void
}

/** Says what is wrong with a note. It stays in sight, however far down the user is typing. */
export function NoteAlert({ variant, title, description, retryLabel, onRetry }: NoteAlertProps) {
  return (
    <div className="sticky top-2 z-10 mb-4 rounded-card bg-primary">
      <Alert variant={variant} className="has-[>svg]:grid-cols-[1rem_1fr_auto]">
        <CircleAlert />
        <AlertTitle className="line-clamp-none">{title}</AlertTitle>
        {description && <AlertDescription className="wrap-anywhere">{description}</AlertDescription>}
        {onRetry && (
          <Button
            variant="outline"
            size="sm"
            className={description ? 'col-start-3 row-span-2 row-start-1' : undefined}
            // The cursor stays in the note.
            onMouseDown={(event) => event.preventDefault()}
            onClick={onRetry}
          >
            {retryLabel ?? translate('desktop:notes.retry', 'Retry')}
          </Button>
        )}
      </Alert>
    </div>
  )
}
