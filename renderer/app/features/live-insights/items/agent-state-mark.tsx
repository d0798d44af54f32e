/*
 * Draws the state of an item as a coloured icon, and adds words where the icon isn't enough. The
 * two components are meant to stand together: the mark carries the text for screen readers, so the
 * note is hidden from them and the state isn't read out twice.
 */
import { Ban, Circle, CircleCheck, CircleDot, CircleHelp } from 'lucide-react'
import type { SlotState } from '#packages/live-insights/index.ts'
import { cn, type IconView } from '#packages/ui/index.ts'
import { agentStateLabel, agentStateNeedsLabel } from './agent-labels.ts'

const STATE_MARK: Record<SlotState, { Icon: IconView; color: string }> = {
  confirmed: { Icon: CircleCheck, color: 'text-success' },
  inferred: { Icon: CircleDot, color: 'text-secondary' },
  missing: { Icon: Circle, color: 'text-placeholder' },
  buyer_unknown: { Icon: CircleHelp, color: 'text-secondary' },
  declined: { Icon: Ban, color: 'text-secondary' }
}

/**
 * The icon is keyed by state, so a change mounts a new one and its animation plays again.
 */
export function AgentStateMark({ state }: { state: SlotState }) {
  const { Icon, color } = STATE_MARK[state]
  return (
    <span title={agentStateLabel(state)} className="relative flex shrink-0">
      <Icon key={state} aria-hidden className={cn('size-4 animate-mark', color)} />
      <span className="sr-only">{agentStateLabel(state)}</span>
    </span>
  )
}

/** The state in words, where its mark doesn't say enough. */
export function AgentStateNote({ state }: { state: SlotState | null }) {
  // An item may have no state at all, which gives no note either.
  if (!state || !agentStateNeedsLabel(state)) return null
  return (
    <span aria-hidden className="shrink-0 text-xs text-secondary">
      {agentStateLabel(state)}
    </span>
  )
}
