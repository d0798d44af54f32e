import type { HistoryMode } from '#shared/texts/sync-policy.ts'

/** Chosen at first wherever there is a choice, and by a toast, which promises no more than new messages. */
export const DEFAULT_HISTORY_MODE: HistoryMode = 'new_only'

export function describeHistoryModeOptions({ wasSyncedBefore }: { wasSyncedBefore: boolean }) {
  return [
    {
      mode: 'new_only',
      title: 'New messages only',
      description: 'Only texts from now on. You can import earlier ones later from Settings.'
    },
    {
      mode: 'include_earlier',
      title: 'Include earlier messages',
      description: wasSyncedBefore
        ? 'Also import earlier texts, including those from while it was off.'
        : 'Also import this chat’s earlier texts.'
    }
  ] satisfies { mode: HistoryMode; title: string; description: string }[]
}
