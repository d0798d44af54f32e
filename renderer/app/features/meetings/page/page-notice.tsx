import { translate } from '#packages/i18n/index.ts'
import { Button, cn } from '#packages/ui/index.ts'

interface PageNoticeProps {
  heading?: string
  text?: string
  /** "Try again" unless it says otherwise. */
  actionLabel?: string
  onAction: () => void
  className?: string
}

/** Stands where a meeting or a note could not be shown, with the one thing that the user can do about it. */
export function PageNotice({ heading, text, actionLabel, onAction, className }: PageNoticeProps) {
  return (
    <div role="status" className={cn('flex flex-col items-center justify-center gap-1 px-8 py-16 text-center', className)}>
      {heading && <h2 className="text-x-large font-medium">{heading}</h2>}
      {text && <p className="text-small text-secondary">{text}</p>}
      <Button data-leaves-keyboard variant="outline" className="mt-3" onClick={onAction}>
        {actionLabel ?? translate('shared:tryAgain', 'Try again')}
      </Button>
    </div>
  )
}

/** What is saved on this device could not be read, and is left as it is. */
export function RestoreFailedNotice({ onRetry, className }: { onRetry: () => void; className?: string }) {
  return (
    <PageNotice
      heading={translate('desktop:meeting.restoreFailed', 'Couldn’t restore this note')}
      text={translate('desktop:meeting.restoreFailedDetail', 'Your saved note has not been replaced.')}
      onAction={onRetry}
      className={className}
    />
  )
}
