/*
 * Shows a centered message in place of a list of meetings, either because it is empty or because
 * loading it failed. Both cases share one layout and add their own button below the text.
 */
import { Calendar, CircleAlert } from 'lucide-react'
import type { ComponentProps } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, useAnnouncement, type IconView } from '#packages/ui/index.ts'

/** Stands for a list without meetings. Where filters have emptied it, it offers to clear them. */
export function EmptyMeetingsState({
  title,
  description,
  onClearFilters
}: {
  title: string
  description: string
  /**
   * Its presence is the sign that filters are set: without it there is no button and nothing is
   * announced.
   */
  onClearFilters?(): void
}) {
  // Passes the title when filters emptied the list, and undefined otherwise.
  useAnnouncement(onClearFilters && title)
  return (
    <ListState data-testid="empty-meetings-state" icon={Calendar} title={title} description={description}>
      {onClearFilters && (
        <Button variant="outline" data-testid="clear-meeting-filters" onClick={onClearFilters} className="mt-3">
          {translate('shared:actions.clearFilters', 'Clear filters')}
        </Button>
      )}
    </ListState>
  )
}

/** Stands for a list that could not be loaded. */
export function ErrorMeetingsState({ isRetrying, onRetry }: { isRetrying: boolean; onRetry(): void }) {
  // The alert role has screen readers speak the message when it appears. The button is disabled
  // during a retry, so a second click can't start another.
  return (
    <ListState
      role="alert"
      icon={CircleAlert}
      title={translate('desktop:home.past.failed.title', 'Unable to load meetings')}
      description={translate('desktop:home.past.failed.description', 'There was an error loading your meetings. Please try again.')}
    >
      <Button variant="outline" disabled={isRetrying} onClick={onRetry} className="mt-3">
        {translate('shared:actions.tryAgain', 'Try again')}
      </Button>
    </ListState>
  )
}

interface ListStateProps extends ComponentProps<'div'> {
  icon: IconView
  title: string
  description: string
}

function ListState({ icon: Icon, title, description, children, ...props }: ListStateProps) {
  // The remaining props are spread after className, so a className passed in would replace these
  // classes, not add to them.
  return (
    <div className="flex flex-col items-center gap-1 py-10 text-center" {...props}>
      <Icon aria-hidden className="mb-2 size-6 text-secondary" />
      <h3 className="font-medium">{title}</h3>
      <p className="text-secondary">{description}</p>
      {children}
    </div>
  )
}
