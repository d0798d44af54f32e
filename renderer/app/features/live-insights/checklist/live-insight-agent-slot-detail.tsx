/*
 * Shows a slot in full, in a form that depends on how many items it has. With none, the slot's own
 * fields are listed; with one, the item is laid out in titled sections; with more, each item
 * becomes a card in an ordered list. Both item forms end in the same review row, whose actions are
 * described by the item's summary through a shared id.
 */
import { useId, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { ChecklistSlot } from '#packages/live-insights/index.ts'
import { cn } from '#packages/ui/index.ts'
import { AgentFieldList } from '../items/agent-field-list.tsx'
import { AgentItemActions, itemPropsOf, ReviewStatusLine, type ItemProps, type ReviewProps } from '../items/agent-item-actions.tsx'
import { agentReviewStatusLine } from '../items/agent-labels.ts'
import { AgentQuoteList, FirstQuote } from '../items/agent-quotes.tsx'
import { AgentStateMark, AgentStateNote } from '../items/agent-state-mark.tsx'
import { CARD, FADE_IN, highlightOf } from '../items/card-looks.ts'
import { useJustChanged } from '../items/use-just-changed.ts'

/**
 * Takes the place of a summary that is null or undefined. An empty string would be shown as it is.
 */
const NOT_HEARD = translate('desktop:liveAssist.notHeard', 'Not heard yet')

/** What a slot asks for, and all that was heard of it. */
export function LiveInsightAgentSlotDetail({ slot, ...review }: ReviewProps & { slot: ChecklistSlot }) {
  // The branches on the number of items exclude each other, so `items[0]!` is reached only when
  // there is exactly one.
  const { label, description, fields, items } = slot
  return (
    <article aria-label={label} className="flex flex-col gap-4 p-4">
      {description && (
        <AgentDetailSection title={translate('desktop:liveAssist.detail.goal', 'What to learn')}>
          <p className="text-secondary">{description}</p>
        </AgentDetailSection>
      )}
      {items.length === 0 && <AgentFieldList fields={fields} />}
      {items.length === 1 && <LiveInsightAgentItemDetail {...itemPropsOf(items[0]!, review)} />}
      {items.length > 1 && (
        <ol className="flex flex-col gap-2">
          {items.map((item) => (
            <LiveInsightAgentEntryCard key={item.id} {...itemPropsOf(item, review)} />
          ))}
        </ol>
      )}
    </article>
  )
}

/**
 * The middle block is keyed by the content signature, so new content mounts it again with the
 * `FADE_IN` classes. Fields and review row stay outside that block, so a focused button there is
 * not torn down by a new summary.
 */
function LiveInsightAgentItemDetail(props: ItemProps) {
  const { fields, summary, quotes, contentSignature } = props.item
  const summaryId = useId()
  return (
    <>
      <AgentFieldList fields={fields} />
      <div key={contentSignature} className={cn('flex flex-col gap-4', FADE_IN)}>
        <AgentDetailSection title={translate('desktop:liveAssist.detail.known', 'What we know')}>
          <p id={summaryId} className={cn('wrap-anywhere', !summary && 'text-secondary')}>
            {summary ?? NOT_HEARD}
          </p>
        </AgentDetailSection>
        {quotes.length > 0 && (
          <AgentDetailSection title={translate('desktop:liveAssist.detail.quotes', 'In the buyer’s words')}>
            <AgentQuoteList quotes={quotes} />
          </AgentDetailSection>
        )}
      </div>
      <ItemReviewRow {...props} summaryId={summaryId} />
    </>
  )
}

/**
 * The card is marked busy while one of its actions is pending. Quotes are cut to the first one
 * here, unlike in the layout for a single item.
 */
function LiveInsightAgentEntryCard(props: ItemProps) {
  const { state, fields, summary, contentSignature } = props.item
  const summaryId = useId()
  // Each card watches its own item, so one change in a list of five highlights one card. The
  // parent keys the cards by item id, which keeps this state with its item when the order changes.
  const isJustChanged = useJustChanged(contentSignature)
  return (
    <li
      aria-busy={props.pendingAction !== undefined}
      className={cn(CARD, 'flex flex-col gap-1.5 bg-primary p-3', isJustChanged && highlightOf(state))}
    >
      <div className="flex items-start gap-2">
        {state && <AgentStateMark state={state} />}
        <p id={summaryId} className="min-w-0 flex-1 font-medium wrap-anywhere">
          {summary ?? NOT_HEARD}
        </p>
        <AgentStateNote state={state} />
      </div>
      <AgentFieldList fields={fields} />
      <FirstQuote item={props.item} />
      <ItemReviewRow {...props} summaryId={summaryId} />
    </li>
  )
}

/**
 * Without a status line and without actions the row is left out altogether; an empty `div` would
 * still take up a gap in the surrounding flex column.
 */
function ItemReviewRow({ item, summaryId, pendingAction, onAction }: ItemProps & { summaryId: string }) {
  if (!agentReviewStatusLine(item.reviewStatus) && item.actions.length === 0) return null
  return (
    <div className="flex flex-wrap items-center gap-2">
      <ReviewStatusLine item={item} />
      <AgentItemActions actions={item.actions} pendingAction={pendingAction} describedBy={summaryId} onAction={onAction} />
    </div>
  )
}

/**
 * The `h3` ranks below the `h2` that a checklist has as its heading.
 */
function AgentDetailSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <h3 className="text-xs font-medium text-secondary">{title}</h3>
      {children}
    </div>
  )
}
