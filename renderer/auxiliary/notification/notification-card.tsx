/*
 * Frames a notice and picks its layout by category, falling back to the generic one. The frame
 * holds what the layouts share: the swipe, the dismiss button that appears on hover or focus, and
 * the mark for leaving. Swiping away and the dismiss button both send "dismiss" under the notice's
 * id, and the card does not remove itself.
 */
import { X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#packages/ui/index.ts'
import { isMeetingPrompt, type NotificationWindowData } from '#shared/windows/notification-record.ts'
import { GenericNotification } from './generic-notification.tsx'
import { MeetingNotification } from './meeting-notification.tsx'
import { RecordingNotification } from './recording-notification.tsx'
import { useSwipeToDismiss } from './use-swipe-to-dismiss.ts'

const NOTIFICATION_DISMISS_LABEL = 'Dismiss notification'

export function NotificationCard({ data }: { data: NotificationWindowData }) {
  const [isExiting, setExiting] = useState(false)
  // The effect hands back what `onAnimateOut` returns, for React to run as the cleanup.
  useEffect(() => window.notificationAPI?.onAnimateOut(() => setExiting(true)), [])
  // Opacity follows the pointer directly during a swipe and is eased only once the card is let go.
  // At 48 of the 96 pixels, progress is 0.5 and opacity is 1 - 0.65 * 0.5 = 0.675.
  const { onPointerDown, opacity, isSettling } = useSwipeToDismiss(data.id)
  // These components are defined outside the render, so the many renders of a swipe keep the
  // layout mounted along with its state, such as an expanded body.
  const Layout =
    data.category === 'meeting' ? MeetingNotification : data.category === 'recording' ? RecordingNotification : GenericNotification

  return (
    <div
      data-exiting={isExiting || undefined}
      className={cn('notification-card group relative p-3', isSettling && 'transition-opacity duration-150 ease-out')}
      style={{ opacity }}
      onPointerDown={onPointerDown}
    >
      <div
        data-solid
        role="alert"
        className={cn(
          'bg-primary px-4 inset-ring inset-ring-(--background-quaternary)',
          isMeetingPrompt(data) ? 'rounded-2xl py-1.5' : 'rounded-container py-3'
        )}
      >
        <Layout data={data} />
      </div>
      <button
        data-solid
        type="button"
        aria-label={NOTIFICATION_DISMISS_LABEL}
        title="Dismiss"
        className="pointer-events-none absolute top-0.5 left-0.5 grid size-6 place-items-center rounded-full border border-(--background-quaternary) bg-primary text-secondary opacity-0 group-hover:pointer-events-auto group-hover:opacity-100 hover:text-primary focus-visible:pointer-events-auto focus-visible:opacity-100"
        onClick={() => window.notificationAPI?.sendAction(data.id, 'dismiss')}
      >
        <X aria-hidden className="size-3.5" />
      </button>
    </div>
  )
}
