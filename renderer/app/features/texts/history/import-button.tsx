/*
 * Starts the import of the selection, with a confirmation in between when it would also turn on
 * syncing for some chats. Label, warning list and order are worked out from the selection and the
 * model on each render. The only state kept here is whether the dialog is open.
 */
import { useState } from 'react'
import { Button, ConfirmationDialog } from '#packages/ui/index.ts'
import { friendlyConversationLabel } from '../conversations/conversation-labels.ts'
import { conversationImportStatus } from './import-status.ts'
import { describeImportButton } from './import-texts.ts'
import type { HistoryImport } from './use-history-import.ts'

/** Imports the chosen conversations. That turns on those that are off, which the user has to know before. */
export function ImportButton({ history: { model, selection, run, canImportSelection, importSelection } }: { history: HistoryImport }) {
  const [isConfirming, setIsConfirming] = useState(false)
  // Canceled, failed and unclear imports drop out here, so the label counts those chats as new
  // imports and not as updates.
  const importedBefore = selection.conversations
    .map((conversation) => conversationImportStatus(conversation, model.importStatusByHandle)?.state)
    .filter((state) => state === 'imported' || state === 'up-to-date')
  const label = describeImportButton(selection.selectedChatIds.size, importedBefore.length)
  // With automatic syncing on, this is empty and a click imports at once. Otherwise it holds the
  // selected chats that are still off, and a single one is enough to open the dialog.
  const turnedOn = model.chatSync.autoSyncEnabled ? [] : selection.conversations.filter((row) => !model.isOn(row))
  // A chat without a verdict counts as not snoozed. In the sort below true is 1 and false is 0, so
  // snoozed rows come first, and as the sort is stable the others keep their order.
  const isSnoozed = (chatId: string) => model.eligibilityByChatId.get(chatId)?.isSnoozed === true
  // Whom the user has just declined must not go under in a long list.
  const declinedFirst = turnedOn.toSorted((one, other) => Number(isSnoozed(other.chatId)) - Number(isSnoozed(one.chatId)))

  function confirm(): void {
    setIsConfirming(false)
    importSelection()
  }

  return (
    <>
      <Button
        isLoading={run.isActive}
        disabled={!canImportSelection}
        onClick={() => (turnedOn.length > 0 ? setIsConfirming(true) : importSelection())}
      >
        {label}
      </Button>
      <ConfirmationDialog
        open={isConfirming}
        title="Import and keep syncing?"
        description="Importing earlier messages also turns on syncing: from now on, new messages with these people come to Kiroa too, until you turn them off. The import ends if you quit Kiroa or disconnect iMessage."
        cancelLabel="Cancel"
        confirmLabel={label}
        onConfirm={confirm}
        onCancel={() => setIsConfirming(false)}
      >
        <ul aria-label="Turned on by the import" className="max-h-48 divide-y overflow-y-auto rounded-control border text-table-cell">
          {declinedFirst.map((row) => (
            <li key={row.chatId} className="px-3 py-1.5 wrap-anywhere">
              {friendlyConversationLabel(row, model.contactNameFor(row.chatId))}
              {isSnoozed(row.chatId) && <span className="text-warning"> · You answered “Not now”</span>}
            </li>
          ))}
        </ul>
      </ConfirmationDialog>
    </>
  )
}
