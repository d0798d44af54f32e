/*
 * Works out from the import records how each person's import stands, for labels, sorting and
 * selection. Records are first reduced to the latest per normalized handle, then turned into a
 * state and a date. Lookups have to normalize the handle the same way, which is why conversations
 * go through the function for it and not straight to the map. A missing entry means no import is
 * known; an entry without a state means its outcome can't be told.
 */
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import { normalizeImportHandle } from '#shared/texts/handles.ts'
import type { HistoryImportRecord } from '#shared/texts/history-import.ts'
import { timeAgo } from '../time-texts.ts'

type ImportState = 'imported' | 'importing' | 'canceled' | 'failed' | 'up-to-date'

/** How the imports of one conversation stand. An end that is not known here has no state. */
export interface ConversationImportStatus {
  state: ImportState | undefined
  at: string
}

export type ImportStatusByHandle = ReadonlyMap<string, ConversationImportStatus>

/**
 * Partial, so that a status not listed here gives undefined instead of a wrong state.
 */
const IMPORT_STATE_BY_STATUS: Partial<Record<string, ImportState>> = {
  completed: 'imported',
  active: 'importing',
  cancelled: 'canceled',
  revoked: 'failed',
  interrupted: 'failed'
}

export const IMPORT_STATUS_NEEDS_RETRY: Record<ImportState, boolean> = {
  imported: false,
  'up-to-date': false,
  importing: false,
  canceled: true,
  failed: true
}

/**
 * An import without a finish time is dated by its creation.
 */
const timeOf = ({ finishedAt, createdAt }: HistoryImportRecord): string => finishedAt ?? createdAt
const hasBroughtMessages = ({ status, acceptedCount }: HistoryImportRecord): boolean => status === 'completed' && acceptedCount > 0

/** An import names the person, not which of several conversations with them it brought: what is complete is then not known. */
export function buildImportStatusByHandle(
  imports: HistoryImportRecord[],
  conversations: EligibleConversation[] = []
): ImportStatusByHandle {
  // Kept apart from the latest import, so that a later one that brought nothing does not hide when
  // messages last came in.
  const lastAccepting = latestByHandle(imports.filter(hasBroughtMessages))
  const listed = conversations.map(({ participantHandle }) => normalizeImportHandle(participantHandle ?? ''))
  function statusOf(handle: string, latest: HistoryImportRecord): ConversationImportStatus {
    if (latest.status !== 'completed') return { state: IMPORT_STATE_BY_STATUS[latest.status], at: timeOf(latest) }
    // The two indexes differ only when the handle is listed more than once. This comes after the
    // check for other statuses, so a running or failed import still shows on both conversations.
    if (listed.indexOf(handle) !== listed.lastIndexOf(handle)) return { state: undefined, at: timeOf(latest) }
    const accepting = lastAccepting.get(handle)
    return accepting ? { state: IMPORT_STATE_BY_STATUS.completed, at: timeOf(accepting) } : { state: 'up-to-date', at: timeOf(latest) }
  }
  return new Map([...latestByHandle(imports)].map(([handle, latest]) => [handle, statusOf(handle, latest)]))
}

function latestByHandle(imports: HistoryImportRecord[]): Map<string, HistoryImportRecord> {
  const latest = new Map<string, HistoryImportRecord>()
  for (const record of imports) {
    const handle = normalizeImportHandle(record.counterpartyHandle)
    // Compares the dates as text, which is right for ISO times of one format. The first record of
    // a handle beats the empty string, and on a tie the earlier one in the list stays.
    if (record.createdAt > (latest.get(handle)?.createdAt ?? '')) latest.set(handle, record)
  }
  return latest
}

export function conversationImportStatus(
  { participantHandle }: EligibleConversation,
  importStatusByHandle: ImportStatusByHandle
): ConversationImportStatus | undefined {
  return participantHandle ? importStatusByHandle.get(normalizeImportHandle(participantHandle)) : undefined
}

/** Nothing is left for the user to do about it. */
export function isImportSettled(status: ConversationImportStatus | undefined): boolean {
  // An unclear state is not settled, so such a chat can still be picked by selecting all.
  return status?.state !== undefined && !IMPORT_STATUS_NEEDS_RETRY[status.state]
}

export function sortNotYetImportedFirst(conversations: EligibleConversation[], statuses: ImportStatusByHandle): EligibleConversation[] {
  // Settled chats rank 1 and the rest 0. The sort is stable, so within both groups the given order
  // stays.
  const rank = (conversation: EligibleConversation) => Number(isImportSettled(conversationImportStatus(conversation, statuses)))
  return conversations.toSorted((one, other) => rank(one) - rank(other))
}

export function describeConversationImportStatus({ state, at }: ConversationImportStatus, now?: number): string | undefined {
  const texts: Record<ImportState, string> = {
    imported: `Imported · ${timeAgo(at, now)}`,
    'up-to-date': `Up to date · checked ${timeAgo(at, now)}`,
    importing: 'Importing…',
    canceled: 'Import canceled',
    failed: 'Import failed'
  }
  // Without a state there is no text, and the caller gets undefined.
  return state && texts[state]
}

/** The contacts whose messages came in last, each once. */
export function recentlyImportedContactIds(imports: HistoryImportRecord[], limit: number): string[] {
  // The filter makes a new array, so sorting in place leaves the caller's records alone.
  const newestFirst = imports.filter(hasBroughtMessages).sort((one, other) => timeOf(other).localeCompare(timeOf(one)))
  // Records without a contact drop out. A Set keeps the first of equal ids, here the newest, and
  // the limit counts contacts, not imports.
  return [...new Set(newestFirst.flatMap(({ contactId }) => contactId ?? []))].slice(0, limit)
}
