/*
 * Draws the review buttons of an item and the line that tells how it was reviewed. `itemPropsOf`
 * narrows the props for many items down to those for one, so the buttons report just an action and
 * the item's id is added on the way up.
 */
import { Check } from 'lucide-react'
import type { ItemAction, ItemView } from '#packages/live-insights/index.ts'
import { Button, cn } from '#packages/ui/index.ts'
import { agentActionLabel, agentReviewStatusLine } from './agent-labels.ts'

/** What every view of one item takes. */
export interface ItemProps {
  item: ItemView
  /**
   * Undefined when no review of this item is under way.
   */
  pendingAction: ItemAction | undefined
  onAction(action: ItemAction): void
}

/** What every view of many items takes for their reviews. */
export interface ReviewProps {
  /**
   * By item id, with at most one action per item.
   */
  pending: ReadonlyMap<string, ItemAction>
  onAction(itemId: string, action: ItemAction): void
}

/**
 * Returns a new `onAction` on each call, so its identity can't be relied on between renders.
 */
export function itemPropsOf(item: ItemView, { pending, onAction }: ReviewProps): ItemProps {
  return { item, pendingAction: pending.get(item.id), onAction: (action) => onAction(item.id, action) }
}

interface AgentItemActionsProps extends Omit<ItemProps, 'item'> {
  actions: ItemAction[]
  /** The id of the item's summary. */
  describedBy: string
}

/**
 * While one action is pending, all the item's buttons are disabled, and the pending one alone
 * shows that it is loading. A click from the keyboard has a `detail` of 0 and so passes the
 * double-click check.
 */
export function AgentItemActions({ actions, pendingAction, describedBy, onAction }: AgentItemActionsProps) {
  if (actions.length === 0) return null
  return (
    <div className="ml-auto flex flex-wrap justify-end gap-1">
      {actions.map((action) => {
        // The two primary actions get an outline, the others a quieter look.
        const isPrimary = action === 'resolve' || action === 'restore'
        return (
          <Button
            key={action}
            size="xs"
            variant={isPrimary ? 'outline' : 'ghost'}
            className={cn('[&_svg]:size-3.5', !isPrimary && 'text-secondary')}
            disabled={pendingAction !== undefined}
            isLoading={pendingAction === action}
            aria-describedby={describedBy}
            // By the second half of a double click, the next item may have moved under the pointer.
            onClick={({ detail }) => detail < 2 && onAction(action)}
          >
            {action === 'resolve' && pendingAction !== action && <Check aria-hidden />}
            {agentActionLabel(action)}
          </Button>
        )
      })}
    </div>
  )
}

export function ReviewStatusLine({ item: { reviewStatus } }: { item: ItemView }) {
  const line = agentReviewStatusLine(reviewStatus)
  // An open item has no line; the null is returned as it is, and React draws nothing.
  return line && <p className={cn('text-xs', reviewStatus === 'resolved' ? 'text-success' : 'text-secondary')}>{line}</p>
}
