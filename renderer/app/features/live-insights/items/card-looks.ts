import type { SlotState } from '#packages/live-insights/index.ts'

export const CARD = 'rounded-lg border transition-colors duration-700'
export const FADE_IN = 'animate-[fade-in_500ms_ease-out]'

/** The background of a card whose content has just changed. */
export function highlightOf(state: SlotState | null): string {
  return state === 'confirmed' ? 'bg-success' : 'bg-toggle-hover'
}
