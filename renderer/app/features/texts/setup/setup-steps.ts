/*
 * Works out the status of the five steps from the connection state, the readiness and what
 * happened around the restart. One step is current, those before it are done and those after it
 * upcoming, except that access and restart can be current together.
 */
import { attentionReason, type ImessageSetupState } from '../connection/setup-state.ts'
import type { ReadinessState } from '../connection/use-photon-readiness.ts'

export type StepStatus = 'done' | 'current' | 'upcoming'
export type ImessageSetupSteps = Record<(typeof STEPS)[number], StepStatus>

/**
 * The order is the order of the setup, and standingAt counts by it.
 */
const STEPS = ['access', 'restart', 'connect', 'choose', 'configure'] as const

interface SetupSoFar {
  state: ImessageSetupState
  readiness: ReadinessState | undefined
  hasOpenedAccessSettings: boolean
  resumedAfterRestart: boolean
}

export function deriveImessageSetupSteps({
  state,
  readiness,
  hasOpenedAccessSettings,
  resumedAfterRestart
}: SetupSoFar): ImessageSetupSteps {
  // The connection outranks the readiness: a Mac that is connected or has sync turned off is past
  // access, whatever the last check said.
  if (state.kind === 'connected') return standingAt('configure')
  if (state.kind === 'sync-off') return standingAt('choose')
  // Whether access was given shows only after a restart, so both steps are open at once.
  if (readiness === 'permission-required' || attentionReason(state) === 'full-disk-access')
    return { ...standingAt('access'), restart: hasOpenedAccessSettings || resumedAfterRestart ? 'current' : 'upcoming' }
  // Trouble that reaches this line is not about disk access, so it belongs to the connect step.
  return standingAt(readiness === 'ready' || state.kind === 'connecting' || state.kind === 'needs-attention' ? 'connect' : 'access')
}

function standingAt(current: keyof ImessageSetupSteps): ImessageSetupSteps {
  // For 'connect' the index is 2, so access and restart are done, connect is current, and choose
  // and configure are upcoming.
  const at = STEPS.indexOf(current)
  return Object.fromEntries(
    STEPS.map((step, index) => [step, index < at ? 'done' : index === at ? 'current' : 'upcoming'])
  ) as ImessageSetupSteps
}
