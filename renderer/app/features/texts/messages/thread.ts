/*
 * Pure helpers that turn loaded messages into what the panel draws: duplicates go first, then the
 * rest is counted, summed up and put in order. None of them changes the array it is given.
 */
import type { ContactMessage } from '#shared/texts/conversations.ts'
import { formatHandle, UNKNOWN_CONVERSATION } from '../conversations/conversation-labels.ts'
import { plural } from '../plural.ts'

/**
 * One hour; a pause of exactly that length still continues the run.
 */
const RUN_GAP_MS = 3_600_000

const sentAtMs = ({ sentAt }: ContactMessage): number => Date.parse(sentAt)

/** The same text can have come in twice. Messages without text can't be told apart, and all stay. */
export function dedupeMessages(messages: ContactMessage[]): ContactMessage[] {
  const seen = new Set<string>()
  return messages.filter((message) => {
    if (message.body === null) return true
    // The time is compared as a number, so two spellings of one moment match.
    const key = JSON.stringify([message.counterpartyHandle, message.direction, sentAtMs(message), message.body])
    return !seen.has(key) && seen.add(key)
  })
}

/**
 * Takes the duplicates found so far off the total: 10 in all, 5 loaded and 4 unique give 9.
 * Without a total it is the unique count.
 */
export function dedupedTotalCount(totalCount: number | undefined, loadedCount: number, uniqueCount: number): number {
  return Math.max(uniqueCount, (totalCount ?? 0) - (loadedCount - uniqueCount))
}

/** Oldest first. A run is what one side wrote without a long pause. */
export function orderThread(messages: ContactMessage[]): { message: ContactMessage; startsRun: boolean }[] {
  return messages
    .toSorted((one, other) => sentAtMs(one) - sentAtMs(other))
    .map((message, index, ordered) => {
      // Undefined for the first message, which therefore starts a run.
      const previous = ordered[index - 1]
      return { message, startsRun: previous?.direction !== message.direction || sentAtMs(message) - sentAtMs(previous) > RUN_GAP_MS }
    })
}

export function summarizeConversationGroup(messages: ContactMessage[], contactName?: string, totalCount = messages.length) {
  const times = messages.map(({ sentAt }) => sentAt).sort()
  return {
    title: contactName?.trim() || formatHandle(messages[0]?.counterpartyHandle ?? '') || UNKNOWN_CONVERSATION,
    countLabel: plural(totalCount, 'message'),
    latestAt: times.at(-1) ?? null
  }
}
