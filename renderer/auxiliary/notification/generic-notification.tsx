/*
 * Lays out a notice with its title and body cut to one line each, and offers the first of its
 * actions as a button, or none when the list is empty.
 */
import type { NotificationWindowData } from '#shared/windows/notification-record.ts'
import { NotificationActionButton } from './notification-action-button.tsx'

export function GenericNotification({ data: { id, title, body, actions } }: { data: NotificationWindowData }) {
  return (
    <div className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{title}</p>
        {body && <p className="truncate text-x-small text-secondary">{body}</p>}
      </div>
      {actions[0] && <NotificationActionButton notificationId={id} action={actions[0]} />}
    </div>
  )
}
