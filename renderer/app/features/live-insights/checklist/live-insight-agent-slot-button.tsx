/*
 * Sums up a slot in one selectable card, with its first item standing for all of them. The
 * selection props go to `CardButton` untouched.
 */
import { translate } from '#packages/i18n/index.ts'
import { signatureOfItems, type ChecklistSlot } from '#packages/live-insights/index.ts'
import { cn } from '#packages/ui/index.ts'
import { FirstQuote } from '../items/agent-quotes.tsx'
import { AgentStateMark, AgentStateNote } from '../items/agent-state-mark.tsx'
import { CardButton } from '../items/card-button.tsx'
import { FADE_IN, highlightOf } from '../items/card-looks.ts'
import { useJustChanged } from '../items/use-just-changed.ts'

export function LiveInsightAgentSlotButton({ slot, ...selection }: { slot: ChecklistSlot; isSelected: boolean; onSelect(): void }) {
  const { label, state, items } = slot
  // With three items the card shows the summary and quote of the first and "+2 more"; with none,
  // `best` is undefined and only label and state remain.
  const [best] = items
  // The state is part of the signature, so a slot that turns from missing to declined counts as
  // changed even if its items stay the same.
  const isJustChanged = useJustChanged(`${state ?? ''}|${signatureOfItems(items)}`)
  return (
    <CardButton
      {...selection}
      highlight={isJustChanged && highlightOf(state)}
      mark={state && <AgentStateMark state={state} />}
      title={label}
      note={<AgentStateNote state={state} />}
    >
      {best?.summary && (
        <span key={best.summary} className={cn('line-clamp-2', FADE_IN)}>
          {best.summary}
        </span>
      )}
      {items.length > 1 && (
        <span className="text-xs text-secondary">
          {translate('desktop:liveAssist.moreSteps', '+{{count}} more', { count: items.length - 1 })}
        </span>
      )}
      {best && <FirstQuote item={best} className="truncate" />}
    </CardButton>
  )
}
