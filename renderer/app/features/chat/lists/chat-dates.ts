/*
 * Orders chats by their latest time and turns that time into the short text beside a title. The
 * day it falls on picks the form: an age for today, a clock time for yesterday, a month and day
 * before that.
 */
import dayjs from 'dayjs'
import type { Chat } from '#packages/openapi-client/operations/index.ts'

export const GROUP_ORDER = ['Today', 'Yesterday', 'Older'] as const
type DateGroup = (typeof GROUP_ORDER)[number]

export function getChatTimestamp({ last_messaged_at, updated_at, created_at }: Chat): string {
  return last_messaged_at || updated_at || created_at || ''
}

export function newestFirst(chats: Chat[]): Chat[] {
  // Compares the times as text, which is right only while they share one format. A chat without a
  // time comes last.
  return chats.toSorted(
    (one, other) => Number(getChatTimestamp(one) < getChatTimestamp(other)) - Number(getChatTimestamp(one) > getChatTimestamp(other))
  )
}

/** An age in few letters: 5m, 2d, 3mo. */
export function formatRelativeDate(timestamp: string): string {
  if (!timestamp) return ''
  const age = (unit: 'minute' | 'hour' | 'day') => Math.abs(dayjs().diff(timestamp, unit))
  if (age('minute') < 1) return 'now'
  if (age('minute') < 60) return `${age('minute')}m`
  if (age('hour') < 24) return `${age('hour')}h`
  const days = age('day')
  if (days < 7) return `${days}d`
  if (days < 30) return `${Math.floor(days / 7)}w`
  // 60 days give 2mo and 800 give 2y: both divisions round down.
  return days < 365 ? `${Math.floor(days / 30)}mo` : `${Math.floor(days / 365)}y`
}

export function inferDateGroup(timestamp: string): DateGroup {
  if (dayjs(timestamp).isSame(dayjs(), 'day')) return 'Today'
  return dayjs(timestamp).isSame(dayjs().subtract(1, 'day'), 'day') ? 'Yesterday' : 'Older'
}

export function formatChatDateForGroup(timestamp: string, group = inferDateGroup(timestamp)): string {
  if (!timestamp || group === 'Today') return formatRelativeDate(timestamp)
  return dayjs(timestamp).format(group === 'Yesterday' ? 'h:mm A' : 'MMM D')
}
