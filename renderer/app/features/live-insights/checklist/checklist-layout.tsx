/*
 * Shows slots and feeds as cards, with the detail of one of them beside or below. State holds only
 * the keys of the chosen card; each render looks them up in the current props, so the detail
 * follows new data. The objects found that way are also what the cards are compared with, which
 * keeps the highlighted card and the detail in step. When the lookup finds nothing, the first slot
 * is shown.
 */
import { useId, useState, type ReactNode } from 'react'
import type { ChecklistAgent, ChecklistSlot, FeedAgent, LiveInsightAgentsView } from '#packages/live-insights/index.ts'
import { EndedBadge } from '../ended-badge.tsx'
import { LiveInsightAgentFeedCard } from '../feed/live-insight-agent-feed-card.tsx'
import { LiveInsightAgentFeedPanel } from '../feed/live-insight-agent-feed-panel.tsx'
import type { ReviewProps } from '../items/agent-item-actions.tsx'
import { trackLiveInsightsCardOpened } from '../live-insights-analytics.ts'
import { ChecklistHeading } from './checklist-heading.tsx'
import { LiveInsightAgentSlotButton } from './live-insight-agent-slot-button.tsx'
import { LiveInsightAgentSlotDetail } from './live-insight-agent-slot-detail.tsx'

/**
 * Keys are held instead of the objects because new data may bring new objects for the same card. A
 * slot is matched by its agent's key as well as its own.
 */
type Selection = { kind: 'slot'; agentKey: string; slotKey: string } | { kind: 'feed'; agentKey: string }

interface AgentsSlot {
  agentKey: string
  slot: ChecklistSlot
}

interface ChecklistLayoutProps extends ReviewProps {
  view: LiveInsightAgentsView
  /** Each has a slot. */
  checklists: ChecklistAgent[]
  feeds: FeedAgent[]
  notices: ReactNode
}

/** The slots and the feeds as cards, beside the detail of one of them. */
export function ChecklistLayout({ view, checklists, feeds, notices, ...review }: ChecklistLayoutProps) {
  const id = useId()
  // The first heading stands above the grid and the others in the column, but all take their id
  // from here, so each list can point to its own.
  const headingId = (index: number) => `${id}-${index}`
  // A card that leaves the view stays selected, for when it comes back.
  const [selection, setSelection] = useState<Selection>()
  const feed = feeds.find(({ key }) => selection?.kind === 'feed' && key === selection.agentKey)
  // At most one of `feed` and `selected` is set. A chosen feed that has left the view gives no
  // `feed`, and this line then falls back to the first slot.
  const selected = feed ? undefined : (findSelectedSlot(checklists, selection) ?? firstSlot(checklists))

  // `isSelected` tells what is shown, not what was clicked, so the first slot is marked as
  // selected before any click.
  function cardProps(card: Selection, isSelected: boolean) {
    function onSelect(): void {
      // A click on the card already shown is not tracked, but its selection is still stored. This
      // pins a first slot that was shown by default, even if another slot later comes before it.
      if (!isSelected) trackLiveInsightsCardOpened({ meeting_id: view.meetingId, card_kind: card.kind, is_live: view.isLive })
      setSelection(card)
    }
    return { isSelected, onSelect }
  }

  // The key of the detail pane is built from the feed and slot keys. Another card therefore mounts
  // a new pane, with its scroll position and inner state reset, while new data for the same card
  // leaves both alone.
  return (
    <section aria-labelledby={headingId(0)} className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto text-sm md:overflow-visible">
      {notices}
      <div className="flex items-center">
        {checklists[0] && <ChecklistHeading agent={checklists[0]} headingId={headingId(0)} />}
        {!view.isLive && <EndedBadge className="ml-auto" />}
      </div>
      <div className="grid grid-cols-1 gap-4 md:min-h-0 md:flex-1 md:grid-cols-2 md:grid-rows-1">
        <div className="flex flex-col gap-2 md:overflow-y-auto">
          {checklists.map((agent, index) => (
            <div key={agent.key} className="flex flex-col gap-2">
              {index > 0 && <ChecklistHeading agent={agent} headingId={headingId(index)} />}
              <ul aria-labelledby={headingId(index)} className="flex flex-col gap-2">
                {agent.slots.map((slot) => (
                  <li key={slot.key}>
                    <LiveInsightAgentSlotButton
                      slot={slot}
                      {...cardProps({ kind: 'slot', agentKey: agent.key, slotKey: slot.key }, slot === selected?.slot)}
                    />
                  </li>
                ))}
              </ul>
            </div>
          ))}
          {feeds.length > 0 && (
            <ul className="flex flex-col gap-2">
              {feeds.map((agent) => (
                <li key={agent.key}>
                  <LiveInsightAgentFeedCard agent={agent} {...cardProps({ kind: 'feed', agentKey: agent.key }, agent === feed)} />
                </li>
              ))}
            </ul>
          )}
        </div>
        <div
          key={JSON.stringify([feed?.key, selected?.agentKey, selected?.slot.key])}
          role="region"
          aria-label={feed?.title ?? selected?.slot.label}
          tabIndex={0}
          // The scroll bar ends before the round corners.
          className="rounded-lg border outline-none focus-visible:inset-ring-2 focus-visible:inset-ring-(--border-focus) md:overflow-y-auto [&::-webkit-scrollbar-track]:my-2"
        >
          {feed && <LiveInsightAgentFeedPanel agent={feed} canEdit={view.canEdit} headingLevel={3} showHeading={false} {...review} />}
          {selected && <LiveInsightAgentSlotDetail slot={selected.slot} {...review} />}
        </div>
      </div>
    </section>
  )
}

/**
 * Gives undefined for no selection, for a feed and for a slot that is not in the view.
 */
function findSelectedSlot(checklists: ChecklistAgent[], selection: Selection | undefined): AgentsSlot | undefined {
  if (selection?.kind !== 'slot') return undefined
  return slotsOf(checklists).find(({ agentKey, slot }) => agentKey === selection.agentKey && slot.key === selection.slotKey)
}

function firstSlot(checklists: ChecklistAgent[]): AgentsSlot | undefined {
  return slotsOf(checklists)[0]
}

/**
 * Flattens the checklists in the order they are drawn. The slot objects are passed on as they are,
 * not copied, because the cards compare them by identity.
 */
function slotsOf(checklists: ChecklistAgent[]): AgentsSlot[] {
  return checklists.flatMap(({ key, slots }) => slots.map((slot) => ({ agentKey: key, slot })))
}
