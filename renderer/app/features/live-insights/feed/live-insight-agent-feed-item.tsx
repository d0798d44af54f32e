/*
 * Draws one feed item as an article in a list, named by its summary. The review status sets the
 * look, while the slot decides only the colour and text of the badge. Fields without a value are
 * filtered out.
 */
import { CircleCheck } from 'lucide-react'
import { useId } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Badge, cn, type BadgeVariant } from '#packages/ui/index.ts'
import { AgentFieldList, isFilled } from '../items/agent-field-list.tsx'
import { AgentItemActions, ReviewStatusLine, type ItemProps } from '../items/agent-item-actions.tsx'
import { FirstQuote } from '../items/agent-quotes.tsx'
import { CARD } from '../items/card-looks.ts'

/**
 * The position in this list is what ties a colour to a slot, so a colour inserted at the front
 * would shift those of all slots.
 */
const SLOT_BADGE_VARIANTS: BadgeVariant[] = ['blue', 'orange', 'violet', 'cyan', 'pink', 'green']

/** `updated`: it says something else than when the user last saw it. */
export function LiveInsightAgentFeedItem({ item, pendingAction, updated, onAction }: ItemProps & { updated: boolean }) {
  const summaryId = useId()
  const isResolved = item.reviewStatus === 'resolved'
  // Any other status counts as open, also a missing one. This sets only the card's background,
  // border and shadow; the check mark and the paler text depend on `isResolved`, so a dismissed
  // item has neither.
  const isOpen = !isResolved && item.reviewStatus !== 'dismissed'
  return (
    <li>
      <article
        aria-labelledby={summaryId}
        aria-busy={pendingAction !== undefined}
        className={cn(CARD, 'flex flex-col gap-1.5 p-3', isOpen ? 'bg-primary shadow-xs' : 'border-transparent bg-secondary')}
      >
        <div className="flex items-center gap-2">
          {isResolved && <CircleCheck aria-hidden className="size-4 shrink-0 text-success" />}
          <Badge size="xs" variant={slotBadgeVariant(item.slotIndex)}>
            {item.slotLabel}
          </Badge>
          {updated && <span className="text-xs text-secondary">{translate('desktop:liveMeetingWorkspace.card.updated', 'Updated')}</span>}
          <AgentItemActions actions={item.actions} pendingAction={pendingAction} describedBy={summaryId} onAction={onAction} />
        </div>
        <p id={summaryId} className={cn('whitespace-pre-line wrap-anywhere', isResolved && 'text-secondary')}>
          {item.summary ?? translate('desktop:liveInsightAgent.item.noSummary', 'No summary yet')}
        </p>
        <AgentFieldList fields={item.fields.filter(isFilled)} />
        <FirstQuote item={item} />
        <ReviewStatusLine item={item} />
      </article>
    </li>
  )
}

/**
 * The six colours repeat: slot index 7 gives 7 % 6 = 1, which is orange. A negative index such as
 * -1 finds no entry and falls back to blue.
 */
function slotBadgeVariant(slotIndex: number): BadgeVariant {
  return SLOT_BADGE_VARIANTS[slotIndex % SLOT_BADGE_VARIANTS.length] ?? 'blue'
}
