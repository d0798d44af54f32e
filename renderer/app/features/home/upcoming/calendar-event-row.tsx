import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, ConferencingProviderIcon } from '#packages/ui/index.ts'

interface CalendarEventRowProps {
  /** Of the meeting that it opens, once there is one. */
  meetingId: string | null | undefined
  title: string
  timeText: string
  /** The name of the service on which the meeting takes place. */
  conferencing: string | undefined
  isHappeningNow?: boolean
  isOpeningMeeting?: boolean
  onActivate?: () => void
  /** Stands at the row's end. */
  children?: ReactNode
}

/** One upcoming event, which opens its meeting. */
export function CalendarEventRow(props: CalendarEventRowProps) {
  const { meetingId, title, timeText, conferencing, isHappeningNow = false, isOpeningMeeting = false, onActivate, children } = props
  const nowLabel = [translate('desktop:home.happeningNow', 'Happening now'), timeText].filter(Boolean).join(', ')
  return (
    <li className="group flex items-center rounded-control transition-colors hover:bg-secondary">
      <button
        type="button"
        data-opens={meetingId}
        aria-busy={isOpeningMeeting}
        aria-disabled={isOpeningMeeting}
        onClick={onActivate}
        className="flex min-w-0 flex-1 gap-3 rounded-control p-2 text-left -outline-offset-1 aria-busy:cursor-progress aria-busy:opacity-60"
      >
        <AccentBar className={isHappeningNow ? 'bg-(--text-error)' : 'bg-(--text-link)/60'} />
        <span className="flex min-w-0 flex-col">
          <span className="own-direction truncate font-medium">{title}</span>
          <span aria-label={isHappeningNow ? nowLabel : undefined} className="flex items-center gap-1.5 text-caption text-secondary">
            {isHappeningNow && (
              <>
                {/* Only at first: a pulse costs a tenth of a core, also while the call lies over this window. */}
                <span className="size-1.5 animate-pulse rounded-full bg-(--text-error) [animation-iteration-count:10]!" />
                <span className="font-medium text-error">{translate('desktop:home.now', 'Now')}</span>
                {timeText && <span>·</span>}
              </>
            )}
            {timeText}
            {conferencing && (
              <span
                role="img"
                aria-label={conferencing}
                title={conferencing}
                className="opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100"
              >
                <ConferencingProviderIcon provider={conferencing} decorative />
              </span>
            )}
          </span>
        </span>
      </button>
      {children && <div className="flex shrink-0 px-2">{children}</div>}
    </li>
  )
}

/** The thin line before an event's texts. */
export function AccentBar({ className }: { className: string }) {
  return <span className={cn('w-0.75 shrink-0 self-stretch rounded-full', className)} />
}
