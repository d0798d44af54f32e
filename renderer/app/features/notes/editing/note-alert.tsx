import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, Button } from '#packages/ui/index.ts'

interface NoteAlertProps {
  variant: 'destructive' | 'warning'
  title: string
  description?: string
  /** "Retry" unless it says otherwise. */
  actionLabel?: string
  onAction?: () => void
  /** Further buttons. */
  children?: ReactNode
}

/**
 * Says what is wrong with a note, in the room above the text. It takes no place of its own and grows upwards, so that nothing moves under
 * the writer. It stays in sight, however far down that is.
 */
export function NoteAlert({ variant, title, description, actionLabel, onAction, children }: NoteAlertProps) {
  return (
    <div className="sticky top-9.5 z-10 h-0">
      <div className="absolute inset-x-0 bottom-0 rounded-card bg-primary">
        <Alert variant={variant} className="flex min-h-7.5 gap-2 py-0.5 pr-0.5 pl-2.5 text-x-small [&>svg]:shrink-0">
          <CircleAlert />
          <p className="min-w-0 flex-1 py-0.5 leading-3.5 wrap-anywhere">
            <span className="font-medium">{title}</span>
            {description && <span>. {description}</span>}
          </p>
          {children}
          {onAction && (
            <Button data-leaves-keyboard variant="outline" size="xs" onClick={onAction}>
              {actionLabel ?? translate('desktop:notes.retry', 'Retry')}
            </Button>
          )}
        </Alert>
      </div>
    </div>
  )
}
