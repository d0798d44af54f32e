/*
 * Keeps the stored list of contacts who have texted from chats that are not synced. A new text
 * adds to the list and may raise an alert; an answer or a new owner policy takes entries out, and
 * a logout deletes the list. Readers see it merged by contact, and the page is sent the new list
 * with each write. A change reads, alters and writes without awaiting, so two changes cannot mix.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { normalizeImportHandle } from '#shared/texts/handles.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import type { PendingSyncPrompt } from '#shared/texts/sync-prompts.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { settings } from '../../core/storage.ts'
import { accountList, currentAccount } from '../account.ts'
import { handlesOf, mergeByContact } from './merge-prompts.ts'
import { raiseAlert, resetAlertBudget, withinAlertLimits } from './prompt-alerts.ts'
import { isContactSnoozed } from './prompt-snoozes.ts'

const PENDING_PROMPTS_KEY = 'imessage.pending_prompts'

const stored = accountList<PendingSyncPrompt>(PENDING_PROMPTS_KEY)

export function wirePendingPrompts(): void {
  authEmitter.on(AUTH_EVENTS.LOGOUT, clearPendingPromptsForAccount)
}

export function listPendingPrompts(): PendingSyncPrompt[] {
  return mergeByContact(stored.read())
}

/** Notes that a contact whose chat is not synced has texted, and alerts the user if it is not too often. */
export function recordPendingPrompt(seen: Omit<PendingSyncPrompt, 'otherHandles' | 'firstSeenAt' | 'lastNotifiedAt'>): void {
  if (!currentAccount() || isContactSnoozed(seen.contactId)) return
  const now = Date.now()
  // The text joins as a prompt of its own and the merge does the rest. If a contact seen at 09:00
  // texts at 10:00 from a second handle, firstSeenAt stays 09:00, lastSeenAt becomes 10:00, the
  // new handle goes to otherHandles, and the null here does not wipe out an earlier alert time.
  const prompts = mergeByContact([...stored.read(), { ...seen, otherHandles: [], firstSeenAt: seen.lastSeenAt, lastNotifiedAt: null }])
  const prompt = prompts.find(({ contactId }) => contactId === seen.contactId)!
  if (withinAlertLimits(prompt, now)) {
    raiseAlert({ ...prompt }, now)
    // This changes the entry inside prompts, so the write below stores it and the daily limit
    // holds after a restart too.
    prompt.lastNotifiedAt = new Date(now).toISOString()
  }
  storePrompts(prompts)
}

export function removePendingPromptsForContact(contactId: string): void {
  storeIfChanged(listPendingPrompts().filter((prompt) => prompt.contactId !== contactId))
}

/** Drops the handles that the owner has decided about: synced or dismissed, one by one or all at once. */
export function reconcilePendingPrompts(policy: OwnerSyncPolicy): void {
  // With automatic sync on there is no chat left to ask about.
  if (policy.owner_policy.auto_sync_enabled) return storeIfChanged([])
  const decided = new Set([...policy.synced_chats.map(({ handle }) => handle), ...policy.dismissed_chats].map(normalizeImportHandle))
  const open = listPendingPrompts().flatMap((prompt) => {
    // If the primary handle is decided, the next open one moves up: of A, B and C with A synced, B
    // becomes primary and C stays in otherHandles. A prompt with no open handle disappears.
    const [primary, ...otherHandles] = handlesOf(prompt).filter(({ handle }) => !decided.has(normalizeImportHandle(handle)))
    return primary ? [{ ...prompt, ...primary, otherHandles }] : []
  })
  storeIfChanged(open)
}

/** The session is gone by now, so the prompts of every account go. The snoozes stay. */
function clearPendingPromptsForAccount(): void {
  settings().delete(PENDING_PROMPTS_KEY)
  resetAlertBudget()
  sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_PENDING_PROMPTS_CHANGED, [])
}

function storeIfChanged(prompts: PendingSyncPrompt[]): void {
  // The comparison as text also notices the order of keys, which the spreads in this code
  // preserve. An equal list is neither written nor sent.
  if (JSON.stringify(prompts) !== JSON.stringify(listPendingPrompts())) storePrompts(prompts)
}

function storePrompts(prompts: PendingSyncPrompt[]): void {
  stored.write(prompts)
  sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_PENDING_PROMPTS_CHANGED, prompts)
}
