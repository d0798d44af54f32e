import { CircleAlert } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, Button, isTextField } from '#packages/ui/index.ts'

interface NoteAlertProps {
  variant: 'destructive' | 'warning'
  title: string
  description?: string
  /** "Retry" unless it says otherwise. */
  actionLabel?: string
  onAction?: () => void
}

/** Says what is wrong with a note. It stays in sight, however far down the user is typing, and the text stays where it is. */
export function NoteAlert({ variant, title, description, actionLabel, onAction }: NoteAlertProps) {
  const alert = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => makeRoomAbove(alert.current!), [])
  return (
    <div ref={alert} className="sticky top-2 z-10 -mt-2 mb-0.5 rounded-card bg-primary [overflow-anchor:none]">
      <Alert variant={variant} className="flex gap-2 py-0.5 pr-0.5 pl-2.5 text-x-small [&>svg]:shrink-0">
        <CircleAlert />
        <p className="min-w-0 flex-1 py-1 wrap-anywhere">
          <span className="font-medium">{title}</span>
          {description && <span>. {description}</span>}
        </p>
        {onAction && (
          // The cursor stays in the note.
          <Button variant="outline" size="xs" onMouseDown={(event) => event.preventDefault()} onClick={onAction}>
            {actionLabel ?? translate('desktop:notes.retry', 'Retry')}
          </Button>
        )}
      </Alert>
    </div>
  )
}

/** What appears above a text would push it down under its writer. On a page that is scrolled already, the browser prevents that itself. */
function makeRoomAbove(alert: HTMLElement): void {
  const [page, text] = [alert.closest('[data-note-page]'), document.activeElement]
  if (!text || !isTextField(text) || page?.scrollTop !== 0) return
  const { top } = text.getBoundingClientRect()
  alert.hidden = true
  const pushed = top - text.getBoundingClientRect().top
  alert.hidden = false
  page.scrollTop = pushed
}
