/*
 * Lists a feed's items by review status and keeps track of which contents were on display. Once
 * the displayed items have stayed the same for a while, an effect writes their signatures to the
 * seen store. The panel reads that store, so the write renders it again and takes the "Updated"
 * mark off items that had changed. Entries are memoised by content, which keeps such renders
 * cheap.
 */
import { replaceEqualDeep } from '@tanstack/react-query'
import { ChevronRight, MessageCircleQuestion } from 'lucide-react'
import { memo, useEffect, useId, useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { FeedAgent, ItemView } from '#packages/live-insights/index.ts'
import { Badge, cn, Collapsible, CollapsibleContent, CollapsibleTrigger, Switch } from '#packages/ui/index.ts'
import { isChangedSinceSeen, useAgentItemSeenStore } from '../agent-item-seen-store.ts'
import type { ItemProps, ReviewProps } from '../items/agent-item-actions.tsx'
import { LiveInsightAgentFeedItem } from './live-insight-agent-feed-item.tsx'

/**
 * Items on display for less than this don't count as seen.
 */
const SEEN_AFTER_MS = 3000
const RESOLVED = translate('desktop:liveMeetingWorkspace.group.resolved', 'Resolved')
const DISMISSED = translate('desktop:liveMeetingWorkspace.group.dismissed', 'Dismissed')
const GROUP_TITLE = 'flex items-center gap-1.5 text-xs font-medium text-secondary'

interface FeedPanelProps extends ReviewProps {
  agent: FeedAgent
  canEdit: boolean
  /**
   * The resolved group ranks one below the panel's heading: 2 gives an `h3` and 3 an `h4`. With
   * the heading hidden, the group is an `h3` either way.
   */
  headingLevel: 2 | 3
  /**
   * When false, the article is named by `aria-label` instead of the heading's id, and it has no
   * frame of its own.
   */
  showHeading?: boolean
}

/** The items of a feed: the open ones, then the resolved, and the dismissed folded away. */
export function LiveInsightAgentFeedPanel({ agent, canEdit, headingLevel, showHeading = true, pending, onAction }: FeedPanelProps) {
  const { title, open, resolved, dismissed } = agent
  const headingId = useId()
  const [showResolved, setShowResolved] = useState(true)
  const [dismissedOpen, setDismissedOpen] = useState(false)
  const seen = useAgentItemSeenStore((store) => store.seen)

  // Each new list and each folding or unfolding starts the wait afresh: a change after 2 seconds
  // puts the marking off to 5 seconds. The cleanup also cancels it when the panel goes away, so a
  // brief glance marks nothing.
  useEffect(() => {
    // Folded groups are left out, so an item that changes while hidden still has its "Updated"
    // mark when its group is opened.
    const visible = [...open, ...(showResolved ? resolved : []), ...(dismissedOpen ? dismissed : [])]
    const signatures = Object.fromEntries(visible.map(({ id, contentSignature }) => [id, contentSignature]))
    const timer = setTimeout(() => useAgentItemSeenStore.getState().markSeen(signatures), SEEN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [open, resolved, dismissed, showResolved, dismissedOpen])

  // `pending` is looked up for each item here, so that an action under way changes the props of
  // its own entry and not of the others.
  function entriesOf(items: ItemView[]) {
    return items.map((item) => {
      const updated = isChangedSinceSeen({ itemId: item.id, contentSignature: item.contentSignature, seen })
      return <FeedEntry key={item.id} item={item} pendingAction={pending.get(item.id)} updated={updated} onAction={onAction} />
    })
  }

  const Heading = headingLevel === 2 ? 'h2' : 'h3'
  // With nothing open and two resolved items, switching them off makes this false, and the empty
  // notice appears. Dismissed items have no say in that.
  const showsResolved = showResolved && resolved.length > 0
  return (
    <article
      {...(showHeading ? { 'aria-labelledby': headingId } : { 'aria-label': title })}
      className={cn('flex flex-col gap-3 p-4', showHeading ? 'rounded-lg border bg-primary' : 'min-h-full')}
    >
      {(showHeading || resolved.length > 0) && (
        <div className="flex items-center gap-3">
          {showHeading && (
            <Heading id={headingId} className="flex min-w-0 items-center gap-2 font-medium">
              <MessageCircleQuestion aria-hidden className="size-4 shrink-0 text-secondary" />
              {title}
            </Heading>
          )}
          {resolved.length > 0 && (
            <label className="ml-auto flex items-center gap-2 text-xs text-secondary">
              <Switch size="sm" checked={showResolved} onCheckedChange={setShowResolved} />
              {translate('desktop:liveMeetingWorkspace.showResolved', 'Show resolved')}
            </label>
          )}
        </div>
      )}
      {!canEdit && agent.items.length > 0 && (
        <p className="text-xs text-secondary">{translate('desktop:liveMeetingWorkspace.viewOnly', 'View only')}</p>
      )}
      {open.length === 0 && !showsResolved && <LiveInsightAgentFeedEmpty agent={agent} />}
      {open.length > 0 && <FeedList name={title}>{entriesOf(open)}</FeedList>}
      {showsResolved && (
        <FeedGroup title={RESOLVED} count={resolved.length} headingLevel={showHeading && headingLevel === 3 ? 4 : 3}>
          {entriesOf(resolved)}
        </FeedGroup>
      )}
      {dismissed.length > 0 && (
        <Collapsible open={dismissedOpen} onOpenChange={setDismissedOpen}>
          <CollapsibleTrigger className={cn(GROUP_TITLE, 'w-full rounded-sm py-1 hover:text-primary')}>
            <ChevronRight aria-hidden className={cn('size-3.5 transition-transform', dismissedOpen && 'rotate-90')} />
            {DISMISSED} <GroupCount count={dismissed.length} />
          </CollapsibleTrigger>
          <CollapsibleContent className="pt-2">
            <FeedList name={DISMISSED}>{entriesOf(dismissed)}</FeedList>
          </CollapsibleContent>
        </Collapsible>
      )}
    </article>
  )
}

/** Every view makes all items anew, and a long call has hundreds. Only those that differ are drawn again. */
const FeedEntry = memo(
  function FeedEntry({ onAction, ...props }: Omit<ItemProps, 'onAction'> & Pick<ReviewProps, 'onAction'> & { updated: boolean }) {
    // The item's id is bound here and not in `entriesOf`, where a new function on each render
    // would make the props differ each time. The comparison below relies on `replaceEqualDeep`
    // returning its first argument when both are deeply equal, and that skips the drawing.
    // Functions are equal only by identity, so the skipping works only as long as the caller
    // passes the same `onAction`.
    return <LiveInsightAgentFeedItem {...props} onAction={(action) => onAction(props.item.id, action)} />
  },
  (before, now) => replaceEqualDeep(before, now) === before
)

/**
 * Its title serves twice, as the visible heading and as the accessible name of the list.
 */
function FeedGroup({ title, count, headingLevel, children }: { title: string; count: number; headingLevel: number; children: ReactNode }) {
  const Heading = headingLevel === 3 ? 'h3' : 'h4'
  return (
    <div className="flex flex-col gap-2">
      <Heading className={GROUP_TITLE}>
        {title} <GroupCount count={count} />
      </Heading>
      <FeedList name={title}>{children}</FeedList>
    </div>
  )
}

/**
 * The name is for screen readers, which could not otherwise tell the panel's lists apart.
 */
function FeedList({ name, children }: { name: string; children: ReactNode }) {
  return (
    <ul aria-label={name} className="flex flex-col gap-2">
      {children}
    </ul>
  )
}

function GroupCount({ count }: { count: number }) {
  return (
    <Badge size="xs" variant="neutral" className="tabular-nums">
      {count}
    </Badge>
  )
}

/**
 * The text depends on whether the feed has items at all: with three dismissed and none open it
 * says "Nothing open right now", and only a feed without items gets the other text.
 */
function LiveInsightAgentFeedEmpty({ agent }: { agent: FeedAgent }) {
  return (
    <div className="mx-auto flex min-h-44 max-w-64 flex-1 flex-col items-center justify-center gap-3 text-center text-secondary">
      <span className="flex size-8 items-center justify-center rounded-md bg-tertiary">
        <MessageCircleQuestion aria-hidden className="size-4" />
      </span>
      {agent.items.length > 0
        ? translate('desktop:liveInsightAgent.feed.nothingOpen', 'Nothing open right now')
        : translate('desktop:liveMeetingWorkspace.insights.emptyTitle', 'Nothing to follow up on yet')}
    </div>
  )
}
