/*
 * Shows the title above a provider line, with one button whose wording follows from the metadata.
 * The button sends the same action id whether it reads "Join meeting" or "Take notes", so the id
 * alone does not tell the two apart.
 */
import { useEffect } from 'react'
import { ConferencingProviderIcon } from '#packages/ui/index.ts'
import type { NotificationWindowData } from '#shared/windows/notification-record.ts'
import { DetectedAppIcon } from './detected-app-icon.tsx'
import { fitWindow } from './fit-window.ts'
import { NotificationActionButton } from './notification-action-button.tsx'

/** The offer to take notes of a call that has begun, or of a meeting that is about to. */
export function MeetingNotification({ data: { id, title, body, metadata = {} } }: { data: NotificationWindowData }) {
  // The id is enough as a dependency: title and body stay on one line and the button has a fixed
  // height, so new text does not change the card's height.
  useEffect(() => fitWindow(id), [id])
  const { variant, conferencingProvider, hasMeetingUrl, meetingId } = metadata
  const isScheduled = variant === 'scheduled_meeting'
  // The flag is text, and "false" would count as true if it were not compared. A detected call
  // does not join, whatever its flag says.
  const joins = isScheduled && hasMeetingUrl === 'true'
  const Icon = variant === 'meeting_detected' ? DetectedAppIcon : ConferencingProviderIcon

  return (
    <div className="flex min-h-11 items-center gap-2.5">
      <div className="min-w-0 flex-1">
        <p className="own-direction truncate text-left font-medium">{title}</p>
        <p className="flex items-center gap-1.5 text-x-small text-secondary">
          <Icon provider={conferencingProvider} className="size-4" />
          <span className="truncate">{body}</span>
        </p>
      </div>
      <NotificationActionButton
        notificationId={id}
        action={{ id: 'transcribe_on_desktop', label: joins ? 'Join meeting' : 'Take notes' }}
        secondLine={joins ? '& take notes' : undefined}
        title={
          joins ? 'Join meeting and take notes' : isScheduled || meetingId ? 'Take notes for this meeting' : 'Start an untitled meeting'
        }
        data-testid="meeting-notification-join-and-take-notes"
      />
    </div>
  )
}
