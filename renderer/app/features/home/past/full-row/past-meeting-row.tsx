/*
 * Draws a past meeting as a wide list row with a thumbnail, a title with badges, and a time line.
 * Everything shown is derived from the meeting passed in, apart from the mark of an interrupted
 * recording, which the parent decides. A click on the main part reports the meeting's id, while
 * the privacy menu reports its changes by a callback of its own.
 */
import dayjs from 'dayjs'
import { TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { Badge, cn, ConditionalTooltip } from '#packages/ui/index.ts'
import { titleOrFallback } from '../../../meeting-records/title-or-fallback.ts'
import { RowPrivacyMenu } from '../../lists/row-privacy-menu.tsx'
import { formatTimeRange } from './format-time-range.ts'
import { MeetingThumbnail } from './meeting-thumbnail.tsx'

interface PastMeetingRowProps {
  meeting: MeetingEntry
  /** Marks a recording that was cut off. */
  needsAction?: boolean
  /**
   * Merged in last, so the parent's classes win over the row's own where the two conflict.
   */
  className?: string
  onClick(meetingId: string): void
  onPrivacyUpdated(): void
}

/** A past meeting with a picture of its video. */
export function PastMeetingRow({ meeting, needsAction = false, className, onClick, onPrivacyUpdated }: PastMeetingRowProps) {
  const { id, title, starts_at, ends_at, meeting_status, is_no_show } = meeting.data
  // A meeting counts as live if its status is active and the present lies between its scheduled
  // start and end. dayjs reads undefined as now but null as an invalid date, and comparing with an
  // invalid date gives false, so a missing time means not live.
  const isLive = useMemo(
    () => meeting_status === 'active' && dayjs().isAfter(starts_at ?? null) && dayjs().isBefore(ends_at ?? null),
    [meeting_status, starts_at, ends_at]
  )
  // The menu is a sibling of the button, not its child, because buttons must not be nested and a
  // click in the menu should not open the meeting. The class "group" on the list item is what the
  // menu's visibility depends on. The min-w-0 classes let a long title shrink and be truncated.
  return (
    <li
      data-testid={`meeting-row-${id}`}
      data-kind="past-meeting"
      className={cn(
        'group flex items-center rounded-control pr-2 transition-colors hover:bg-secondary',
        meeting_status === 'canceled' && 'opacity-60',
        className
      )}
    >
      <button
        type="button"
        onClick={() => onClick(id)}
        className="flex min-w-0 flex-1 items-center gap-3 rounded-control p-2 text-left -outline-offset-1"
      >
        <MeetingThumbnail meeting={meeting} />
        <span className="flex min-w-0 flex-col items-start">
          <span className="flex max-w-full items-center gap-2">
            <span className="own-direction truncate font-medium">{titleOrFallback(title || null)}</span>
            {is_no_show && <Badge variant="destructive">{translate('desktop:home.noShow', 'No show')}</Badge>}
            {isLive && (
              <ConditionalTooltip show message={translate('desktop:home.liveHint', 'Meeting might be happening right now')}>
                <Badge className="bg-(--text-error) text-inverse">{translate('desktop:home.live', 'LIVE')}</Badge>
              </ConditionalTooltip>
            )}
          </span>
          <span className="text-caption text-secondary">{formatTimeRange(meeting)}</span>
          {needsAction && (
            <ConditionalTooltip
              show
              message={translate(
                'desktop:home.interruptedHint',
                'Recording may have been interrupted. Click the row to review and resolve.'
              )}
            >
              <span className="flex items-center gap-1 text-caption text-warning">
                <TriangleAlert aria-hidden className="size-3" />
                {translate('desktop:home.interrupted', 'Interrupted — review')}
              </span>
            </ConditionalTooltip>
          )}
        </span>
      </button>
      <RowPrivacyMenu meeting={meeting} onUpdate={onPrivacyUpdated} />
    </li>
  )
}
