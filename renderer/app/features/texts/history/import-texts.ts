/*
 * Puts the state of an import into words: why it can't start, what the button does, how far it is
 * and what it brought. The functions hold no state and work from their arguments, so they can be
 * called on any render. Most try their cases in a fixed order and return at the first that fits,
 * so moving a line can change which text wins.
 */
import type { ConversationEligibility } from '#shared/texts/conversations.ts'
import type { HistoryImportCapability, HistoryImportProgress, HistoryImportTotals } from '#shared/texts/history-import.ts'
import { ELIGIBILITY_REASON_COPY, isImportable } from '../conversations/eligibility.ts'
import { plural } from '../plural.ts'

export const IMPORT_DID_NOT_START = 'The import didn’t start. Try again.'

const STILL_CONNECTING = 'Kiroa is finishing connecting this Mac. If it doesn’t finish, select Try again in Permissions.'
const CAPABILITY_REASON_COPY: Record<NonNullable<HistoryImportCapability['reason']>, string> = {
  'not-connected': 'Connect iMessage in Permissions to import.',
  'connection-offline': 'Can’t reach Kiroa right now. Import comes back once it reconnects.',
  'connection-not-verified': 'Kiroa is finishing connecting this Mac. Import will be ready in a moment.',
  'connection-revoked': 'iMessage isn’t connected on this Mac. Reconnect it in Permissions to import.',
  'device-key-not-verified': STILL_CONNECTING,
  'sync-consent-missing': STILL_CONNECTING
}

/**
 * The first match wins: a message with both “network” and “timeout” is explained as a timeout.
 */
const START_ERRORS: [RegExp, string][] = [
  [/timeout|timed out|aborted/i, 'Kiroa took too long to respond, so the import didn’t finish. Try again.'],
  [/already in progress/i, 'Another import is still running. Wait for it to finish, then try again.'],
  [/fetch|network|offline|ECONN|ENOTFOUND/i, 'Couldn’t reach Kiroa, so the import didn’t start. Check your connection and try again.']
]

/** Why the selected conversations, of which these are the verdicts, can't be imported. Empty when they can. */
export function getImportDisabledReason(
  capability: HistoryImportCapability | undefined,
  selected: (ConversationEligibility | undefined)[]
): string {
  if (!capability) return 'Checking the iMessage connection…'
  // A capability without a reason reads as not connected.
  if (!capability.available) return CAPABILITY_REASON_COPY[capability.reason ?? 'not-connected']
  // Waits for the last verdict, so that the count of refused chats does not grow while verdicts
  // come in.
  if (!selected.every((eligibility) => eligibility !== undefined)) return 'Checking eligibility…'
  const refused = selected.filter((eligibility) => !isImportable(eligibility))
  // Also the way out for an empty selection, which has nothing to refuse.
  if (!refused[0]) return ''
  if (selected.length === 1) return ELIGIBILITY_REASON_COPY[refused[0].reason] ?? 'This conversation isn’t eligible for import.'
  return refused.length === 1
    ? '1 selected conversation isn’t eligible. Clear it to import the rest.'
    : `${refused.length} selected conversations aren’t eligible. Clear them to import the rest.`
}

export function describeImportButton(total: number, previouslyImported: number): string {
  // Capped at the total, so the number of new imports can't fall below zero. With 3 chats of which
  // 1 came before, this gives “Import 2, update 1”.
  const updates = Math.min(total, previouslyImported)
  const imports = total - updates
  if (updates === 0) return `Import ${plural(imports, 'conversation')}`
  return imports === 0 ? `Update ${plural(updates, 'conversation')}` : `Import ${imports}, update ${updates}`
}

export function describeImportStartError(failure: unknown): string {
  // The name is part of the text, as some errors tell what happened only there. What is not an
  // Error is matched by its string form.
  const text = failure instanceof Error ? `${failure.name} ${failure.message}` : String(failure)
  return START_ERRORS.find(([pattern]) => pattern.test(text))?.[1] ?? IMPORT_DID_NOT_START
}

export function describeImportProgress(progress: HistoryImportProgress): string {
  const { isActive, ended, waiting } = progress.run
  // Comes first, as a run that is not active still has the progress of before.
  if (!isActive || progress.status === 'paused') return 'Paused until the connection comes back'
  if (progress.status === 'cancelling') return 'Canceling…'
  const total = ended + waiting.length
  // The running conversation still counts as waiting: with 1 ended and 2 waiting it is
  // “conversation 2 of 3”. With none waiting the position is left out, or it would exceed the
  // total.
  const position = total > 1 && waiting.length > 0 ? ` · conversation ${ended + 1} of ${total}` : ''
  // Between two conversations the state is still that of the one before.
  if (progress.status !== 'uploading') return `Starting import…${position}`
  // The count appears only from the first accepted message on, so the line never says 0 messages.
  return `Importing…${progress.accepted > 0 ? ` ${plural(progress.accepted, 'message')} so far` : ''}${position}`
}

type ImportResult = Pick<HistoryImportTotals, 'accepted' | 'rejected' | 'conversations' | 'canceled'>

export function summarizeImport({ accepted, rejected, conversations, canceled }: ImportResult) {
  // Verbs follow the number: 1 message “it was … is”, 2 messages “they were … are”.
  const [were, are] = rejected === 1 ? ['it was', 'is'] : ['they were', 'are']
  const detail =
    rejected > 0
      ? `${plural(rejected, 'message')} couldn’t be imported, usually because ${were} already in Kiroa or ${are} outside your sync settings.`
      : null
  const imported = `Imported ${plural(accepted, 'message')} from ${plural(conversations, 'conversation')}`
  // After a cancel nobody knows whether there were any.
  const nothing = rejected > 0 || canceled ? 'Nothing new was imported' : 'No new messages to import'
  // Accepted messages win over the texts for nothing, also after a cancel, which then only goes in
  // front.
  return { headline: `${canceled ? 'Import canceled · ' : ''}${accepted > 0 ? imported : nothing}`, detail }
}

export function describeExcludedListPause(lists: { name: string | undefined }[]): string {
  const start = 'Imports are paused because one of your excluded lists can’t be checked'
  const names = lists.map(({ name }) => (name ? `“${name}”` : 'a list that no longer exists'))
  // Takes the last name off, so the rest can be joined by commas: A, B and C. On an empty list it
  // is undefined, and the sentence ends without names.
  const last = names.pop()
  if (!last) return `${start}.`
  return `${start}: ${names.length > 0 ? `${names.join(', ')} and ` : ''}${last}.`
}
