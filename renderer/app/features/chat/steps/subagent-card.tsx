/*
 * Draws a subagent as one row: the name above a live status while it runs, and a single plain
 * status line afterwards.
 */
import { Search } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { capitalize, statusTextFor } from '../message-text/tool-text.ts'
import type { SubagentNode } from '../pipeline/render-nodes.ts'
import { RunningLabel, StepRow } from './step-row.tsx'

/** The work that the assistant has handed to another agent. */
export function SubagentCard({ agentName, state, outcome, inBackground }: SubagentNode) {
  // Underscores become spaces before the capital is set, so 'data_analyst' is passed on as 'data
  // analyst'.
  const displayName = capitalize(agentName.replaceAll('_', ' '))
  const isRunning = state === 'running'
  // A known outcome takes precedence over the text for the state.
  const status = outcome ? `${displayName} ${outcome}` : statusTextFor({ displayName, isRunning, inBackground })
  return (
    <StepRow icon={Search} className={cn(outcome === 'failed' && 'text-error')}>
      {isRunning && <p className="font-medium text-primary">{displayName}</p>}
      {isRunning ? <RunningLabel>{status}</RunningLabel> : status}
    </StepRow>
  )
}
