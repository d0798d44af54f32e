/*
 * Fills a query client with keys of lists, of single meetings and of other things, and checks
 * which of them each refresh marks as stale.
 */
import { QueryClient } from '@tanstack/react-query'
import { expect, it } from 'vitest'
import { invalidateMeetingCaches, refreshMeetingLists } from './meeting-caches.ts'

const lists = [['infiniteMeetings'], ['meeting', 'list'], ['calendar_event', 'list'], [{ _id: 'getActiveMeetingsFromLocalSessions' }]]
const details = [
  ['meeting', 'detail', 'm'],
  ['other', { _id: 'getMeetingTranscript' }]
]
/**
 * An operation's name counts only as a text under _id, so neither the bare 'getMeeting' nor the
 * number 7 matches.
 */
const others = [
  ['calendar_event', 'detail'],
  [null, 'getMeeting', { _id: 7 }]
]

it('makes the lists stale, or all that is known of meetings, and nothing else', async () => {
  const client = new QueryClient()
  const keys = [...lists, ...details, ...others]
  for (const key of keys) client.setQueryData(key, 'read')
  const stale = () => keys.filter((key) => client.getQueryState(key)?.isInvalidated)
  await refreshMeetingLists(client)
  expect(stale()).toEqual(lists)
  // The marks are set before this returns, so nothing has to be awaited.
  invalidateMeetingCaches(client)
  expect(stale()).toEqual([...lists, ...details])
})
