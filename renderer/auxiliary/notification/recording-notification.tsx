/*
 * Shows a notice whose body may need more than two lines. The body starts clamped; if it
 * overflows, "View more" appears, and a click on that gives the longer view and the
 * troubleshooting action, if there is one. The window is asked to fit again after such a change.
 */
import { TriangleAlert } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Button, cn, isOverflowing } from '#packages/ui/index.ts'
import type { NotificationWindowData } from '#shared/windows/notification-record.ts'
import { fitWindow } from './fit-window.ts'
import { NotificationActionButton } from './notification-action-button.tsx'

/** A warning about the recording, or word that it has ended with its meeting. */
export function RecordingNotification({ data: { id, title, body, actions, metadata } }: { data: NotificationWindowData }) {
  const bodyRef = useRef<HTMLParagraphElement>(null)
  // "whole" and "cut" clamp the body alike and differ in whether "View more" is offered.
  // "expanded" lifts the clamp, keeps line breaks and scrolls beyond its greatest height.
  const [shown, setShown] = useState<'whole' | 'cut' | 'expanded'>('whole')
  // Measured before the browser paints, so that "View more" comes with the clamped text instead of
  // popping in after it. The ref is null when there is no body.
  useLayoutEffect(() => {
    if (bodyRef.current && isOverflowing(bodyRef.current, { axis: 'y' })) setShown('cut')
  }, [body])
  // `shown` belongs here because the extra button and the longer body change the card's height.
  useEffect(() => fitWindow(id), [id, shown])
  // The first action with either id becomes the main button; with neither there is none.
  // Troubleshooting is looked up apart, since it goes below the expanded body.
  const wayOn = actions.find((action) => action.id === 'view_meeting' || action.id === 'sign_in')
  const troubleshoot = actions.find((action) => action.id === 'troubleshoot')

  return (
    <div className="flex items-center gap-3">
      {metadata?.variant !== 'meeting_closed' && <TriangleAlert aria-hidden strokeWidth={1.5} className="size-7 shrink-0 text-warning" />}
      <div className="min-w-0 flex-1 wrap-break-word">
        <p className="font-medium">{title}</p>
        {body && (
          <p
            ref={bodyRef}
            className={cn(
              'text-x-small text-secondary',
              shown === 'expanded' ? 'max-h-40 overflow-y-auto whitespace-pre-line' : 'line-clamp-2'
            )}
          >
            {body}
          </p>
        )}
        {shown === 'cut' && (
          <Button variant="text" size="xs" onClick={() => setShown('expanded')}>
            View more
          </Button>
        )}
        {shown === 'expanded' && troubleshoot && (
          <Button variant="text" size="xs" onClick={() => window.notificationAPI?.sendAction(id, troubleshoot.id)}>
            Troubleshoot URL
          </Button>
        )}
      </div>
      {wayOn && <NotificationActionButton notificationId={id} action={wayOn} />}
    </div>
  )
}
