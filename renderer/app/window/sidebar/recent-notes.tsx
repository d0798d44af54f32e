/*
 * Shows the recently viewed meetings from a shared store, with a menu that clears them and a
 * button that unfolds the list past its first rows. While mounted, it also asks the backend about
 * the listed ids and writes the answer back to the store, which draws the list again. Without
 * meetings it draws nothing, though its hooks still run.
 */
import { useLocation } from '@tanstack/react-router'
import { ChevronDown, ChevronUp, Ellipsis, Trash2 } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger, IconButton } from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'
import { useRecentlyViewedMeetingsStore } from '../../features/meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { titleOrFallback } from '../../features/meeting-records/title-or-fallback.ts'
import { RecentMeetingRow } from './recent-meeting-row.tsx'
import { useValidMeetingIds } from './use-valid-meeting-ids.ts'

/**
 * Ten meetings all show and there is no button; with eleven, ten show and the button unfolds the
 * last one.
 */
const DEFAULT_VISIBLE_RECENT_MEETINGS = 10

/** The meetings that the user has looked at lately. There is nothing to see until there are some. */
export function RecentNotes({ onNavigate }: { onNavigate?: (() => void) | undefined }) {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const { meetings, removeMeeting, clearMeetings } = useRecentlyViewedMeetingsStore()
  const [isExpanded, setIsExpanded] = useState(false)
  const headingId = useId()
  // Has to stay above the early return below, since React needs the same hooks in the same order
  // on every render.
  useFollowBackend()

  const hasMore = meetings.length > DEFAULT_VISIBLE_RECENT_MEETINGS
  // Folds the list once removals bring it down to ten, so that it does not come back unfolded when
  // it grows again. Setting state while rendering ends after one more pass, because isExpanded is
  // false by then.
  if (isExpanded && !hasMore) setIsExpanded(false)
  if (meetings.length === 0) return null
  return (
    <section aria-labelledby={headingId} className="group/section flex min-h-0 flex-col">
      <div className="flex h-7 items-center justify-between pr-1 pl-2">
        <h2 id={headingId} className="text-caption font-medium text-secondary">
          {translate('desktop:sidebar.recent.title', 'Recent notes')}
        </h2>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton
              icon={Ellipsis}
              variant="ghost"
              size="xs"
              aria-label={translate('desktop:sidebar.recent.options', 'Recent notes options')}
              className="text-secondary opacity-0 enabled:hover:bg-(--text-primary)/5 group-hover/section:opacity-100 focus-visible:opacity-100 data-[state=open]:opacity-100"
            />
          </DropdownMenuTrigger>
          <DropdownMenuContent align="start">
            <DropdownMenuItem onSelect={clearMeetings} className="text-error">
              <Trash2 aria-hidden />
              {translate('desktop:sidebar.recent.clear', 'Clear history')}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
      {/* The scroll bar has its place beside the rows, so that they stay in line with those above. */}
      <ul className="-mr-2 min-h-0 overflow-y-auto [scrollbar-gutter:stable] [&::-webkit-scrollbar]:w-2 [&::-webkit-scrollbar-track]:bg-transparent">
        {meetings.slice(0, isExpanded ? undefined : DEFAULT_VISIBLE_RECENT_MEETINGS).map((meeting) => (
          <RecentMeetingRow
            key={meeting.id}
            meeting={meeting}
            active={path === `/meetings/${meeting.id}`}
            onRemove={removeMeeting}
            onNavigate={onNavigate}
          />
        ))}
      </ul>
      {hasMore && (
        <button
          type="button"
          aria-expanded={isExpanded}
          data-active={false}
          onClick={() => setIsExpanded(!isExpanded)}
          className={cn(SIDEBAR_ROW, 'h-7 shrink-0 text-secondary')}
        >
          {isExpanded ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
          {isExpanded ? translate('shared:actions.showLess', 'Show less') : translate('shared:actions.showMore', 'Show more')}
        </button>
      )}
    </section>
  )
}

/** Drops meetings from the list that the backend does not know any more, and names those that it has given a title since. */
function useFollowBackend(): void {
  const { meetings, addMeeting, retainMeetings } = useRecentlyViewedMeetingsStore()
  const titles = useValidMeetingIds(meetings.map(({ id }) => id))
  useEffect(() => {
    // Without an answer titles is undefined and the list stays as it is. An answer with an empty
    // list is something else: it gives an empty map, which is truthy, so no id is retained.
    if (titles) retainMeetings(titles.keys())
  }, [titles, retainMeetings])
  useEffect(() => {
    const untitled = titleOrFallback(null)
    for (const { id, title } of meetings) {
      const given = titles?.get(id)
      // Only a meeting that still has the fallback title is renamed, and only to a real one. This
      // also ends the effect's cycle: addMeeting changes meetings and so runs it again, but by
      // then the title no longer equals untitled. A backend title that is the same as the fallback
      // is passed over, as storing it would change nothing and could start the cycle anew.
      if (title === untitled && given && given !== untitled) addMeeting({ id, title: given })
    }
  }, [titles, meetings, addMeeting])
}
