import type { PendingSyncPrompt } from '#shared/texts/sync-prompts.ts'

/** Whether the text sync shows. */
export type AlertGate = 'unresolved' | 'enabled' | 'disabled'

export interface RoutedAlerts {
  /** Held until the gate is settled. */
  queue: PendingSyncPrompt[]
  show: PendingSyncPrompt[]
}

/** A contact's later alert takes the place of the earlier one. */
export function routeAlert(gate: AlertGate, held: PendingSyncPrompt[], prompt: PendingSyncPrompt): RoutedAlerts {
  return settleQueue(gate, [...held.filter(({ contactId }) => contactId !== prompt.contactId), prompt])
}

export function settleQueue(gate: AlertGate, held: PendingSyncPrompt[]): RoutedAlerts {
  return { queue: gate === 'unresolved' ? held : [], show: gate === 'enabled' ? held : [] }
}

/** Leaves out the contacts about whom there is no question any more. */
export function pruneQueue(held: PendingSyncPrompt[], pending: PendingSyncPrompt[]): PendingSyncPrompt[] {
  return held.filter(({ contactId }) => pending.some((prompt) => prompt.contactId === contactId))
}
