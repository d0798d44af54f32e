import { sameHandle } from '#shared/texts/handles.ts'
import type { HistoryImportQueueRequest } from '#shared/texts/history-import.ts'
import { accountList, currentAccount } from '../account.ts'

/** An import that waits for its turn; if nothing more is said, that of a chat which was turned on with its earlier messages. */
export interface QueuedImport extends HistoryImportQueueRequest {
  /** The user chose this very conversation. A chat that is off is turned on when its turn comes. */
  isChosen?: boolean
  /** An ISO 8601 time; all messages unless given. */
  rangeStart?: string | null
  /** The new message that, under automatic sync, brings the earlier ones after it. */
  triggerImessageMessageId?: string
}

/** An entry stays until its import has ended, so one that a quit cut short is at the head again. */
const stored = accountList<QueuedImport>('imessage.history_import_queue')

export function queuedImports(account = currentAccount()): QueuedImport[] {
  return stored.read(account)
}

/** A conversation waits once. What the user asks for takes the place of what was asked for before. */
export function storeImport(entry: QueuedImport): void {
  const entries = stored.read()
  const isSame = ({ syncHandle }: QueuedImport) => sameHandle(syncHandle, entry.syncHandle)
  if (!entries.some(isSame)) stored.write([...entries, entry])
  else if (!entry.triggerImessageMessageId) stored.write(entries.map((one) => (isSame(one) ? entry : one)))
}

export function removeImport({ syncHandle }: QueuedImport, account: string): void {
  removeImports((entry) => sameHandle(entry.syncHandle, syncHandle), account)
}

export function removeImports(isMeant: (entry: QueuedImport) => boolean, account = currentAccount()): void {
  const rest = stored.read(account).filter((entry) => !isMeant(entry))
  stored.write(rest, account)
}
