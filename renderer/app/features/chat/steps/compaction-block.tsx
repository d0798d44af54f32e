/*
 * Draws a divider with a text in its middle, which is a live running label during the work and
 * plain text afterwards or when no state is given.
 */
import { RunningLabel } from './step-row.tsx'

const LABEL = 'Compacting conversation ...'

/** Marks where the earlier conversation is summarised. */
export function CompactionBlock({ state = 'done' }: { state?: 'running' | 'done' }) {
  return (
    <div className="flex items-center gap-3 py-1 text-caption text-secondary before:flex-1 before:border-t after:flex-1 after:border-t">
      {state === 'running' ? <RunningLabel>{LABEL}</RunningLabel> : 'Conversation summarized'}
    </div>
  )
}
