/*
 * Condenses a feed into a selectable card with its title, the number of open items and the summary
 * of the latest open one. The count is left out when nothing is open. The summary is keyed by item
 * id, so another item fades in, while a new summary of the same item is swapped in place.
 */
import { MessageCircleQuestion } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import type { FeedAgent } from '#packages/live-insights/index.ts'
import { cn } from '#packages/ui/index.ts'
import { CardButton } from '../items/card-button.tsx'
import { FADE_IN, highlightOf } from '../items/card-looks.ts'
import { useJustChanged } from '../items/use-just-changed.ts'

/** A whole feed as one card beside the slots of a checklist. */
export function LiveInsightAgentFeedCard({ agent, ...selection }: { agent: FeedAgent; isSelected: boolean; onSelect(): void }) {
  const { title, open, latestOpen } = agent
  // Watches the feed's own signature. The highlight gets null for a state, as a feed has none.
  const isJustChanged = useJustChanged(agent.changeSignature)
  return (
    <CardButton
      {...selection}
      highlight={isJustChanged && highlightOf(null)}
      mark={<MessageCircleQuestion aria-hidden className="size-4 text-secondary" />}
      title={title}
      note={
        open.length > 0 && (
          <span className="shrink-0 text-xs text-secondary tabular-nums">
            {translate('desktop:liveAssist.insights.open', '{{count}} open', { count: open.length })}
          </span>
        )
      }
    >
      {latestOpen?.summary && (
        <span key={latestOpen.id} className={cn('line-clamp-2', FADE_IN)}>
          {latestOpen.summary}
        </span>
      )}
    </CardButton>
  )
}
