/*
 * Turns prompt alerts from the bridge into toasts, and holds them while it isn't known whether the
 * text sync shows. A new alert goes through routeAlert and a change of the gate through
 * settleQueue; follow then stores what remains held and shows the rest. Held alerts and toast ids
 * live in refs, since nothing is rendered from them. A change of the pending prompts prunes both.
 */
import { MessageCircle } from 'lucide-react'
import { useEffect, useEffectEvent, useRef } from 'react'
import { dismissToast, toast, useLatestCallback } from '#packages/ui/index.ts'
import type { PendingSyncPrompt, PromptAnswer } from '#shared/texts/sync-prompts.ts'
import { DEFAULT_HISTORY_MODE } from '../policy/history-mode.ts'
import { useImessageSettingsVisibility } from '../use-imessage-settings-visibility.ts'
import { pruneQueue, routeAlert, settleQueue, type AlertGate, type RoutedAlerts } from './held-alerts.ts'
import { describePrompt, toastIdOf, usePendingPrompts } from './use-pending-prompts.ts'

const PROMPT_TOAST_DURATION_MS = 20_000

/** Asks, on whatever page, about a contact who has just texted. */
export function SyncChatPromptToasts() {
  const { isVisible, isResolved } = useImessageSettingsVisibility()
  usePromptAlertToasts({ gate: !isResolved ? 'unresolved' : isVisible ? 'enabled' : 'disabled' })
  return null
}

function usePromptAlertToasts({ gate }: { gate: AlertGate }): void {
  const { prompts, answer } = usePendingPrompts({ enabled: gate === 'enabled' })
  const held = useRef<PendingSyncPrompt[]>([])
  // Keyed by contact because that is how a change of the pending prompts is matched, while a
  // toast's id is made from the handle.
  const toastIdByContact = useRef(new Map<string, string>())

  const reply = useLatestCallback((alerted: PendingSyncPrompt, choice: PromptAnswer['answer']) => {
    // The toast closes before the answer is sent, so a failure can't be shown on it and gets a
    // toast of its own.
    dismissToast(toastIdOf(alerted))
    // The contact may have texted from another handle since.
    const { handle } = prompts.find(({ contactId }) => contactId === alerted.contactId) ?? alerted
    answer
      .mutateAsync({ handle, answer: choice, historyMode: DEFAULT_HISTORY_MODE })
      .catch(() => toast({ variant: 'destructive', title: 'Couldn’t save your answer. Try again in Settings > iMessage.' }))
  })

  const follow = useEffectEvent(({ queue, show }: RoutedAlerts) => {
    held.current = queue
    for (const prompt of show) {
      const id = toastIdOf(prompt)
      toastIdByContact.current.set(prompt.contactId, id)
      toast({
        id,
        ...describePrompt(prompt),
        icon: <MessageCircle aria-hidden className="size-4" />,
        duration: PROMPT_TOAST_DURATION_MS,
        action: { label: 'Sync', onClick: () => reply(prompt, 'sync') },
        cancel: { label: 'Not now', onClick: () => reply(prompt, 'not_now') }
      })
    }
  })
  // An effect event sees the gate of the latest render, so the listener below can subscribe once.
  // A plain closure would go on routing by the gate of the first render.
  const takeAlert = useEffectEvent((prompt: PendingSyncPrompt) => follow(routeAlert(gate, held.current, prompt)))

  useEffect(() => window.desktopBridge.imessage.onPromptAlert((prompt) => takeAlert(prompt)), [])
  // Also runs on mount, when nothing is held. Later, 'enabled' shows the held alerts and
  // 'disabled' drops them; both leave the queue empty.
  useEffect(() => follow(settleQueue(gate, held.current)), [gate])
  useEffect(
    () =>
      window.desktopBridge.imessage.onPendingPromptsChanged((pending) => {
        // This listener works under any gate, unlike the one in usePendingPrompts, so an alert
        // answered elsewhere while the gate is unresolved never becomes a toast.
        held.current = pruneQueue(held.current, pending)
        for (const [contactId, id] of toastIdByContact.current) {
          if (pending.some((prompt) => prompt.contactId === contactId)) continue
          dismissToast(id)
          // A Map allows deleting the current entry during for...of; the remaining ones are still
          // visited.
          toastIdByContact.current.delete(contactId)
        }
      }),
    []
  )
}
