/*
 * Folds the prompts of one contact into a single prompt that carries all of its handles. Each
 * later prompt is folded into the one kept for its contact, and handles spelled alike are then
 * dropped. The given prompts are left unchanged, since each step builds a new object.
 */
import { isSpelledAlike } from '#shared/texts/handles.ts'
import type { PendingSyncPrompt, PromptHandleEntry } from '#shared/texts/sync-prompts.ts'

/** The primary handle first. */
export function handlesOf({ handle, rawHandle, chatId, otherHandles }: PendingSyncPrompt): PromptHandleEntry[] {
  return [{ handle, rawHandle, chatId }, ...otherHandles]
}

/** One prompt a contact, where its first one stood and with that one's primary handle. */
export function mergeByContact(prompts: PendingSyncPrompt[]): PendingSyncPrompt[] {
  const byContact = new Map<string, PendingSyncPrompt>()
  for (const prompt of prompts) {
    const kept = byContact.get(prompt.contactId)
    // Setting a key that a Map already has keeps its place, so the contact stays where it first
    // stood.
    byContact.set(prompt.contactId, dedupeOthers(kept ? fold(kept, prompt) : prompt))
  }
  return [...byContact.values()]
}

function fold(kept: PendingSyncPrompt, later: PendingSyncPrompt): PendingSyncPrompt {
  return {
    ...kept,
    otherHandles: [...kept.otherHandles, ...handlesOf(later)],
    contactName: kept.contactName ?? later.contactName,
    firstSeenAt: later.firstSeenAt < kept.firstSeenAt ? later.firstSeenAt : kept.firstSeenAt,
    lastSeenAt: latestIso(kept.lastSeenAt, later.lastSeenAt),
    lastNotifiedAt: latestIso(kept.lastNotifiedAt, later.lastNotifiedAt)
  }
}

function dedupeOthers(prompt: PendingSyncPrompt): PendingSyncPrompt {
  // The first of each spelling stays, so the primary handle is always at index 0 and slice(1)
  // leaves the others: A, B, A becomes primary A with B.
  const distinct = handlesOf(prompt).filter(
    (entry, index, all) => all.findIndex(({ handle }) => isSpelledAlike(handle, entry.handle)) === index
  )
  return { ...prompt, otherHandles: distinct.slice(1) }
}

function latestIso<Time extends string | null>(a: Time, b: Time): Time {
  // ISO times of one format sort as text. A null counts as earlier than any time, and two nulls
  // give null.
  return (b ?? '') > (a ?? '') ? b : a
}
