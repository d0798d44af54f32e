/*
 * Shows the pending prompts as cards and sends all answers through the single mutation of
 * usePendingPrompts. The list owns that mutation; a card owns only its chosen history mode, which
 * it hands up with the answer. A card doesn't remove itself after an answer: it goes once the
 * pending prompts no longer name its contact. Card and toast share the id from toastIdOf, by which
 * a card in view closes the toast for the same handle.
 */
import { MessageCircle } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button, dismissToast } from '#packages/ui/index.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import type { PendingSyncPrompt, PromptAnswer } from '#shared/texts/sync-prompts.ts'
import { FailureLine } from '../notices.tsx'
import { HistoryModeChoice } from '../policy/history-mode-choice.tsx'
import { DEFAULT_HISTORY_MODE } from '../policy/history-mode.ts'
import { describePrompt, nameOf, toastIdOf, usePendingPrompts } from './use-pending-prompts.ts'

export interface SyncChatPromptCardsProps {
  /**
   * A question that comes while a page is open stands below what the page is for: above, it would push that away under the pointer. So such
   * a page has the cards in two places.
   */
  only?: 'early' | 'late'
}

/** Asks, with a card each, about the contacts who have texted and whose chats don't sync. */
export function SyncChatPromptCards({ only }: SyncChatPromptCardsProps) {
  const { prompts: pending, answer } = usePendingPrompts({ enabled: true })
  // Filled at the first render and never changed after it. It holds the contacts whose prompts
  // were in the cache by then; if the list was still loading, the set stays empty and all prompts
  // count as late.
  const [earlyContacts] = useState(() => new Set(pending.map(({ contactId }) => contactId)))
  // Without only, all prompts pass. With Ann in the set and Bob not, 'early' keeps Ann (true ===
  // true) and 'late' keeps Bob (false === false), so two places mounted together show each contact
  // once.
  const prompts = pending.filter(({ contactId }) => !only || earlyContacts.has(contactId) === (only === 'early'))
  if (prompts.length === 0) return null
  return (
    <div className="flex flex-col gap-3">
      {prompts.map((prompt) => {
        // The mutation remembers only its latest request, so the busy and failed states belong to
        // the card answered last. If Ann's answer failed and Bob's is then sent, the failure line
        // leaves Ann's card.
        const isLastAnswered = answer.variables?.handle === prompt.handle
        return (
          <SyncChatPromptCard
            key={prompt.contactId}
            prompt={prompt}
            isAnswering={isLastAnswered && answer.isPending}
            failed={isLastAnswered && answer.isError}
            onAnswer={(choice, historyMode) => answer.mutate({ handle: prompt.handle, answer: choice, historyMode })}
          />
        )
      })}
    </div>
  )
}

interface SyncChatPromptCardProps {
  prompt: PendingSyncPrompt
  isAnswering: boolean
  failed: boolean
  onAnswer: (answer: PromptAnswer['answer'], historyMode: HistoryMode) => void
}

function SyncChatPromptCard({ prompt, isAnswering, failed, onAnswer }: SyncChatPromptCardProps) {
  // Cards are keyed by contact, so the choice survives when a later text replaces the prompt.
  const [historyMode, setHistoryMode] = useState(DEFAULT_HISTORY_MODE)
  const { title, description } = describePrompt(prompt)
  const card = useRef<HTMLElement>(null)
  const id = toastIdOf(prompt)
  // A card in sight is enough: the toast that asks the same would lie over its buttons.
  useEffect(() => {
    // One batch can hold several crossings, and only the last tells where the card is now. A new
    // observer also reports once right after observe, without any scrolling. That is why
    // lastNotifiedAt is a dependency: a card that has stayed in view crosses nothing, and the
    // toast for a later text would otherwise remain.
    const watcher = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && dismissToast(id), { threshold: 0.5 })
    // The section is rendered unconditionally, so the ref is set before the effect runs.
    watcher.observe(card.current!)
    return () => watcher.disconnect()
  }, [id, prompt.lastNotifiedAt])
  return (
    <section ref={card} aria-label={title} className="flex gap-3 rounded-container border px-4 py-3">
      <MessageCircle aria-hidden className="mt-px size-4 shrink-0 text-secondary" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <p className="text-table-cell wrap-anywhere">
          <span className="font-medium">{title}</span> <span className="text-secondary">{description}</span>
        </p>
        {failed && <FailureLine>Couldn’t save your answer. Try again.</FailureLine>}
        <div className="flex flex-wrap items-end justify-between gap-3">
          <HistoryModeChoice
            label={`Earlier messages with ${nameOf(prompt)}`}
            value={historyMode}
            onChange={setHistoryMode}
            disabled={isAnswering}
          />
          <div className="ml-auto flex gap-2">
            <Button variant="outline" size="sm" disabled={isAnswering} onClick={() => onAnswer('not_now', historyMode)}>
              Not now
            </Button>
            <Button size="sm" disabled={isAnswering} onClick={() => onAnswer('sync', historyMode)}>
              Sync
            </Button>
          </div>
        </div>
      </div>
    </section>
  )
}
