import { CircleAlert } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, Button } from '#packages/ui/index.ts'

interface NoteAlertProps {
  variant: 'destructive' | 'warning'
  title: string
  description?: string
  /** "Retry" unless it says otherwise. */
  actionLabel?: string
  onAction?: () => void
}

/** Says what is wrong with a note, in the room above the text, so that nothing moves. It stays in sight, however far down the user is typing. */
export function NoteAlert({ variant, title, description, actionLabel, onAction }: NoteAlertProps) {
  return (
    <div className="sticky top-2 z-10 -mt-7.5 rounded-card bg-primary">
      <Alert variant={variant} className="flex gap-2 py-0.5 pr-0.5 pl-2.5 text-x-small [&>svg]:shrink-0">
        <CircleAlert />
        <p className="min-w-0 flex-1 py-1 wrap-anywhere">
          <span className="font-medium">{title}</span>
          {description && <span>. {description}</span>}
        </p>
        {onAction && (
          <Button data-leaves-keyboard variant="outline" size="xs" onClick={onAction}>
            {actionLabel ?? translate('desktop:notes.retry', 'Retry')}
          </Button>
        )}
      </Alert>
    </div>
  )
}
