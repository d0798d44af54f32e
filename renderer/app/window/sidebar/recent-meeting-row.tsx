/*
 * Draws one row of the list of recently viewed meetings: a link with the meeting's icon and title,
 * and a remove button laid over its right end. The row keeps no state of its own, as the parent
 * says whether it is active and takes the id to remove. On removal, the keyboard focus is first
 * handed to a neighbouring row.
 */
import { Link } from '@tanstack/react-router'
import { X } from 'lucide-react'
import { createElement } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import { getMeetingSourceIcon } from '../../features/meeting-records/meeting-source.ts'
import type { RecentlyViewedMeeting } from '../../features/meeting-records/recently-viewed/recently-viewed-meetings.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'

interface RecentMeetingRowProps {
  meeting: RecentlyViewedMeeting
  active: boolean
  onRemove(id: string): void
  onNavigate?: (() => void) | undefined
}

/** A link to a meeting, with a button that takes it off the list. */
export function RecentMeetingRow({ meeting: { id, title, source }, active, onRemove, onNavigate }: RecentMeetingRowProps) {
  return (
    <li className="group relative">
      <Tooltip disableHoverableContent>
        <TooltipTrigger asChild>
          <Link
            to="/meetings/$meetingId"
            params={{ meetingId: id }}
            onClick={onNavigate}
            data-active={active}
            className={cn(
              SIDEBAR_ROW,
              'h-7 group-hover:pr-8 group-has-[button:focus-visible]:pr-8 data-[active=false]:group-hover:bg-(--text-primary)/5'
            )}
          >
            {createElement(getMeetingSourceIcon(source), { 'aria-hidden': true })}
            <span className="own-direction truncate">{title}</span>
          </Link>
        </TooltipTrigger>
        <TooltipContent side="right">{title}</TooltipContent>
      </Tooltip>
      <Tooltip disableHoverableContent>
        <TooltipTrigger asChild>
          <button
            type="button"
            aria-label={translate('desktop:sidebar.recent.remove', 'Remove {{title}} from recently viewed meetings', { title })}
            onClick={({ currentTarget }) => {
              // This has to come before onRemove, while the row and its neighbours are still in
              // the document to be found.
              focusNextRow(currentTarget)
              onRemove(id)
            }}
            className="absolute top-1 right-1 grid size-5 place-items-center rounded-sm border border-transparent text-secondary opacity-0 outline-none group-hover:opacity-100 hover:text-primary focus-visible:border-focus focus-visible:opacity-100"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </TooltipTrigger>
        <TooltipContent side="right">{translate('desktop:sidebar.recent.removeHint', 'Remove from recently viewed')}</TooltipContent>
      </Tooltip>
    </li>
  )
}

/** So that the keyboard stays in the list when its row goes. */
function focusNextRow(button: HTMLElement): void {
  const row = button.closest('li')
  // With rows A, B and C, removing B leads to C, and removing C leads back to B. A lone row has no
  // sibling, so nothing is focused.
  const next = row?.nextElementSibling ?? row?.previousElementSibling
  // The focus lands on the neighbour's remove button, the one button element in a row, so several
  // meetings can be removed by pressing the same key again.
  next?.querySelector('button')?.focus()
}
