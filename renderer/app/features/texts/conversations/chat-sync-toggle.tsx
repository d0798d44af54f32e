/*
 * Puts a confirmation between the switch and the policy. Flipping the switch just opens the
 * dialog; confirming it runs the mutation, which calls onEnable or onDisable. Success closes the
 * dialog, while a failure leaves it open with a notice, ready for another try. The switch itself
 * follows the isOn property throughout, so it moves when the policy does and not when it is
 * clicked.
 */
import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { ConfirmationDialog, Switch } from '#packages/ui/index.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import { ChangeFailed } from '../notices.tsx'
import { HistoryModeChoice } from '../policy/history-mode-choice.tsx'
import { DEFAULT_HISTORY_MODE } from '../policy/history-mode.ts'

interface ChatSyncToggleProps {
  handle: string
  contactName: string
  isOn: boolean
  /** The contact was excluded, which turning the chat on takes back. */
  isExcluded: boolean
  wasSyncedBefore: boolean
  onEnable: (handle: string, historyMode: HistoryMode) => Promise<unknown>
  onDisable: (handle: string) => Promise<unknown>
  disabled?: boolean
}

/** The switch of one chat. It shows what the policy says, and asks before it changes that. */
export function ChatSyncToggle({
  handle,
  contactName,
  isOn,
  isExcluded,
  wasSyncedBefore,
  onEnable,
  onDisable,
  disabled = false
}: ChatSyncToggleProps) {
  const [isOpen, setIsOpen] = useState(false)
  // The policy can change under the dialog, whose button must not turn into its opposite.
  const [wasOn, setWasOn] = useState(isOn)
  // It matters for turning on only; onDisable isn't given it.
  const [historyMode, setHistoryMode] = useState(DEFAULT_HISTORY_MODE)
  const {
    mutate: save,
    isPending: isSaving,
    isError,
    reset
  } = useMutation({
    // The direction was fixed when the dialog opened. If it opened with the chat off and the
    // policy turns it on meanwhile, confirming still calls onEnable, as the button says.
    mutationFn: () => (wasOn ? onDisable(handle) : onEnable(handle, historyMode)),
    onSuccess: () => setIsOpen(false)
  })
  // Takes wasOn, not isOn, so that the words match what the mutation will do.
  const { title, description, action } = describeChatSyncChange({ isOn: wasOn, isExcluded, contactName })

  // Each opening starts afresh. Without the reset, the error of an earlier attempt would greet the
  // user again, as cancelling merely hides the dialog. The switch is disabled during a save, so
  // this can't wipe a running one.
  function ask(): void {
    reset()
    setWasOn(isOn)
    setHistoryMode(DEFAULT_HISTORY_MODE)
    setIsOpen(true)
  }

  return (
    <span className="flex shrink-0 items-center gap-2">
      <span aria-hidden className="w-5 text-right text-x-small text-secondary">
        {isOn ? 'On' : 'Off'}
      </span>
      <Switch
        size="sm"
        aria-label={`Sync texts with ${contactName}`}
        checked={isOn}
        disabled={disabled || isSaving}
        onCheckedChange={ask}
      />
      <ConfirmationDialog
        open={isOpen}
        title={title}
        description={description}
        cancelLabel="Cancel"
        confirmLabel={action}
        isRunning={isSaving}
        onConfirm={() => save()}
        onCancel={() => setIsOpen(false)}
      >
        {!wasOn && (
          <HistoryModeChoice
            label={`Earlier messages with ${contactName}`}
            value={historyMode}
            onChange={setHistoryMode}
            wasSyncedBefore={wasSyncedBefore}
            disabled={isSaving}
          />
        )}
        {isError && <ChangeFailed />}
      </ConfirmationDialog>
    </span>
  )
}

/**
 * The exclusion is mentioned only on the way to "on": for an excluded contact the description gets
 * one more sentence in front, and when turning off the flag has no effect.
 */
function describeChatSyncChange({ isOn, isExcluded, contactName }: { isOn: boolean; isExcluded: boolean; contactName: string }) {
  return isOn
    ? {
        title: `Stop syncing texts with ${contactName}?`,
        description: 'New messages won’t sync. Messages already in Kiroa stay.',
        action: 'Turn off'
      }
    : {
        title: `Sync texts with ${contactName}?`,
        description: `${isExcluded ? 'This contact will no longer be excluded. ' : ''}New messages will sync to Kiroa. Choose whether earlier messages come too.`,
        action: 'Turn on'
      }
}
