import dayjs, { type ConfigType } from 'dayjs'
import { useState, type ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'

interface PastRowProps {
  id: string
  picture: ReactNode
  title: string
  /** The line under the title. */
  details: ReactNode
  time: ConfigType
  isFaded?: boolean
  /** Shown for good, before the time. */
  mark?: ReactNode
  /** Made only once the row is pointed at or focused: a long list has a thousand rows. */
  menu?: ReactNode
  onClick(): void
}

/** A row of the past meetings: one button, with what it says lying over it. */
export function PastRow({ id, picture, title, details, time, isFaded = false, mark, menu, onClick }: PastRowProps) {
  const [wasReached, setWasReached] = useState(false)
  const reach = () => setWasReached(true)
  const start = dayjs(time ?? null)
  const rowId = `meeting-row-${id}`
  return (
    <li
      data-testid={rowId}
      data-kind="past-meeting"
      className={cn(
        'group relative flex h-13 items-center gap-3 rounded-control px-2 transition-colors [content-visibility:auto] hover:bg-secondary',
        isFaded && 'opacity-60'
      )}
    >
      <button
        type="button"
        data-testid={`meeting-row-open-${id}`}
        data-kind="past-meeting"
        data-opens={id}
        aria-labelledby={`${rowId}-title ${rowId}-attendees ${rowId}-time`}
        onClick={onClick}
        onPointerEnter={reach}
        onFocus={reach}
        className="absolute inset-0 rounded-control -outline-offset-1"
      />
      <div className="pointer-events-none flex min-w-0 flex-1 items-center gap-3">
        {picture}
        <div className="min-w-0 flex-1">
          <p id={`${rowId}-title`} className="own-direction truncate text-left font-medium">
            {title}
          </p>
          <p id={`${rowId}-attendees`} className="truncate text-caption text-secondary">
            {details}
          </p>
        </div>
        {mark}
      </div>
      {wasReached && menu && <div className="relative flex">{menu}</div>}
      {start.isValid() && (
        <time
          id={`${rowId}-time`}
          dateTime={start.toISOString()}
          className="pointer-events-none w-15 shrink-0 text-right text-caption whitespace-nowrap text-secondary tabular-nums"
        >
          {start.format('h:mm A')}
        </time>
      )}
    </li>
  )
}

/** Rows under a small heading, such as their day. */
export function PastRowGroup({ heading, children }: { heading: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="pb-1 text-caption font-medium tracking-wide text-secondary uppercase">{heading}</h3>
      <ul className="-mx-2">{children}</ul>
    </section>
  )
}
