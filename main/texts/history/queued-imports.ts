import { isSamePerson, normalizeImportHandle, isSpelledAlike } from '#shared/texts/handles.ts'
import type { HistoryImportQueueRequest } from '#shared/texts/history-import.ts'
import { accountList } from '../account.ts'

/** An import that waits for its turn; if nothing more is said, that of a chat which was turned on with its earlier messages. */
export interface QueuedImport extends HistoryImportQueueRequest {
  /** The new message that, under automatic sync, brings the earlier ones after it. */
  triggerImessageMessageId?: string
  /** The user chose this very conversation. A chat that is off is turned on when its turn comes. */
  choice?: {
    /** An ISO 8601 time; null for all messages. */
    rangeStart: string | null
    /** Called once it waits no more. */
    onOver: () => void
  }
}

/** An entry stays until its import has ended, so one that a quit cut short is at the head again. */
const stored = accountList<QueuedImport>('imessage.history_import_queue')
/** These end with the app or a sign-out: who comes back days later may no longer want them. */
let chosen: QueuedImport[] = []
/** Whose earlier messages are not wanted, by their handles, though nothing of them had been sent yet. */
const canceled = accountList<string>('imessage.canceled_imports')

export function isChosen({ choice }: QueuedImport): boolean {
  return choice !== undefined
}

/** What the user has chosen comes first. */
export function queuedImports(): QueuedImport[] {
  return [...chosen, ...stored.read()]
}

export function addImport(entry: QueuedImport): void {
  if (entry.choice) chosen.push(entry)
  else storeImport(entry)
}

/** Takes these out of the queue, and answers whether there were any. */
export function removeImports(isMeant: (entry: QueuedImport) => boolean): boolean {
  const isLeft = (entry: QueuedImport) => !isMeant(entry)
  const removed = queuedImports().filter(isMeant)
  if (removed.length === 0) return false
  chosen = chosen.filter(isLeft)
  if (removed.some(({ choice }) => !choice)) stored.write(stored.read().filter(isLeft))
  for (const { choice } of removed) choice?.onOver()
  return true
}

/** As `removeImports`, and none of them comes back with its contact's next text. */
export function cancelImports(isMeant: (entry: QueuedImport) => boolean): void {
  const handles = queuedImports()
    .filter(isMeant)
    .map(({ syncHandle }) => normalizeImportHandle(syncHandle))
  canceled.write([...new Set([...canceled.read(), ...handles])])
  removeImports(isMeant)
}

export function wasImportCanceled(handle: string): boolean {
  return canceled.read().some((other) => isSamePerson(other, handle))
}

/** A conversation is stored once. What the user has asked for takes the place of what came by itself. */
function storeImport(entry: QueuedImport): void {
  const entries = stored.read()
  const others = entries.filter(({ syncHandle }) => !isSpelledAlike(syncHandle, entry.syncHandle))
  if (others.length === entries.length || !entry.triggerImessageMessageId) stored.write([...others, entry])
}
