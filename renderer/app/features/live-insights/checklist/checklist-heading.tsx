/*
 * Draws a checklist's progress as a row of coloured segments. The title is there for screen
 * readers only, and its `headingId` also names the progress bar. A checklist that tracks nothing
 * gets no bar.
 */
import { translate } from '#packages/i18n/index.ts'
import type { ChecklistAgent, ChecklistSlot, SlotState } from '#packages/live-insights/index.ts'
import { cn } from '#packages/ui/index.ts'

/**
 * The `Record` type demands a colour for every state, so a newly added state won't compile until
 * it has one here.
 */
const AGENT_STATE_SEGMENT: Record<SlotState, string> = {
  confirmed: 'bg-success-dark',
  inferred: 'bg-warning-dark',
  missing: 'bg-tertiary',
  buyer_unknown: 'bg-quaternary',
  declined: 'bg-quaternary'
}

/** The eye gets only the progress. */
export function ChecklistHeading({ agent, headingId }: { agent: ChecklistAgent; headingId: string }) {
  const { title, slots, settledCount: settled, trackedCount: total } = agent
  return (
    <div className="relative flex min-h-5 items-center">
      <h2 id={headingId} className="sr-only">
        {title}
      </h2>
      {total > 0 && (
        <div
          role="progressbar"
          aria-labelledby={headingId}
          aria-valuemin={0}
          aria-valuemax={total}
          aria-valuenow={settled}
          aria-valuetext={translate('desktop:liveAssist.progress', '{{settled}} of {{total}} covered', { settled, total })}
        >
          <ChecklistProgressBar slots={slots} />
        </div>
      )}
    </div>
  )
}

/**
 * A slot without a state gets no segment. The others share the fixed width: four of them in 96px,
 * less three gaps of 4px, are 21px each.
 */
function ChecklistProgressBar({ slots }: { slots: ChecklistSlot[] }) {
  return (
    <div className="flex w-24 gap-1">
      {slots.map(
        ({ key, state }) =>
          state && <span key={key} className={cn('h-1.5 flex-1 rounded-full transition-colors duration-500', AGENT_STATE_SEGMENT[state])} />
      )}
    </div>
  )
}
