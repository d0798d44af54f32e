/*
 * Checks the life of a summary request, from storing and expiry to the summary that completes it,
 * and the marks on summaries that a recording has overtaken. Requests and marks are read back from
 * localStorage as well as from their stores, so the stored form is tested too. The clock is faked
 * and stands at NOW, which makes ages exact to the millisecond.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DEFAULT_SUMMARY_TEMPLATE_ID } from '../../meeting-records/summary-view.ts'
import { isSummaryStale, sanitizeStaleSummaryEntries, useStaleSummaryStore } from './stale-summary-store.ts'
import { getSummaryGenerationRequest, readRequests, useSummaryGenerationStore } from './summary-generation-store.ts'
import { getSummaryPollingIntervalMs, hasCompletedSummaryGeneration } from './summary-progress.ts'
import { useSummaryRequestExpiry } from './use-summary-request-expiry.ts'

const NOW = Date.parse('2030-01-01T12:00:00Z')
const DAY = 86_400_000
const requests = useSummaryGenerationStore.getState

beforeEach(() => void vi.useFakeTimers({ now: NOW }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['{', {}, {}],
  [{ m1: NOW - DAY + 1, old: NOW - DAY, future: NOW + 1, text: `${NOW}`, '': NOW }, { m1: NOW - DAY + 1 }, {}],
  [
    { requestedAtByMeetingId: { m1: NOW, m2: NOW }, baselineRevisionByMeetingId: { m1: null, m2: 7, m3: 'h1' } },
    { m1: NOW, m2: NOW },
    { m1: null }
  ]
])('reads of the stored %j what still counts', (stored, requestedAtByMeetingId, baselineRevisionByMeetingId) => {
  // A string is stored raw, so that "{" arrives as broken JSON; stringified, it would be valid. In
  // the flat form, a request exactly one day old is already dropped, and one a millisecond younger
  // stays.
  localStorage.setItem('kiroa-desktop.summary-generation-requests', typeof stored === 'string' ? stored : JSON.stringify(stored))
  expect(readRequests()).toEqual({ requestedAtByMeetingId, baselineRevisionByMeetingId })
})

it('stores a request with the summary that was seen, and lets no older flow clear it', () => {
  const older = requests().markRequested('m1')
  expect(readRequests().baselineRevisionByMeetingId).toEqual({})
  // The request's time is also its token, so the clock has to move for the two requests to differ.
  vi.advanceTimersByTime(1)
  requests().observeRevision('m1', null)
  const newer = requests().markRequested('m1')
  requests().clearRequested('m1', older)
  expect(getSummaryGenerationRequest(readRequests(), 'm1')).toEqual({ requestedAt: newer, baselineRevision: null })
  requests().clearRequested('m1', newer)
  expect(readRequests()).toEqual({ requestedAtByMeetingId: {}, baselineRevisionByMeetingId: {} })
})

it('gives up a request after a quarter of an hour, unless the backend may be at work', () => {
  requests().markRequested('m1')
  const page = renderHook((status: string) => useSummaryRequestExpiry('m1', status), { initialProps: 'ended' })
  vi.advanceTimersByTime(14 * 60_000)
  page.rerender('analyzing')
  vi.advanceTimersByTime(60 * 60_000)
  expect(getSummaryGenerationRequest(requests(), 'm1')).toBeDefined()
  // The age counts from the request and not from the change of status: after 74 minutes it is long
  // overdue, and goes as soon as the status allows.
  page.rerender('ended')
  vi.advanceTimersByTime(1)
  expect(getSummaryGenerationRequest(requests(), 'm1')).toBeUndefined()
})

// A null baseline means that no summary was there, so any revision with text is new. With an
// undefined one nothing is known, and the time decides, as it does when the revision is unchanged:
// 0 ms after the request counts, 1 ms before it doesn't.
it.each([
  [null, 'Text', -1, true],
  ['h2', 'Text', -1, false],
  ['h2', 'Text', 0, true],
  [undefined, 'Text', -1, false],
  [null, ' ', 1, false]
])('with the baseline %s, revision h2 saying "%s", written %i ms after the request', (baselineRevision, content, afterMs, isCompleted) => {
  const content_updated_at = new Date(NOW + afterMs).toISOString()
  const noteViews = [{ id: 'v', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, current_history_id: 'h2', content, content_updated_at }]
  const summaryRequest = { requestedAt: NOW, baselineRevision }
  expect(hasCompletedSummaryGeneration(noteViews, summaryRequest)).toBe(isCompleted)
  expect(getSummaryPollingIntervalMs({ noteViews, summaryRequest, isMeetingAnalyzing: true, isMeetingRecorded: true })).toBe(
    !isCompleted && 1000
  )
})

it('keeps a dismissed mark dismissed until there is a newer summary, and only the 500 written last', () => {
  const { markStale, dismiss } = useStaleSummaryStore.getState()
  const isStale = (time: string) => isSummaryStale(useStaleSummaryStore.getState(), 'm1', time)
  markStale('m1', 'Monday')
  expect([isStale('Monday'), isStale('Friday')]).toEqual([true, false])
  dismiss('m1')
  // Marking the same summary time again changes nothing, so the dismissal survives.
  markStale('m1', 'Monday')
  expect(isStale('Monday')).toBe(false)

  for (let index = 0; index < 499; index++) markStale(`other-${index}`, 'Tuesday')
  // With m1 and 499 others the store is full. Marking m1 anew moves it from the oldest place to
  // the newest, so that "last" pushes out other-0 instead.
  markStale('m1', 'Friday')
  markStale('last', 'Tuesday')
  const stored = sanitizeStaleSummaryEntries(JSON.parse(localStorage.getItem('kiroa-desktop.stale-summaries')!))
  expect([Object.keys(stored).length, stored['other-0'], isStale('Friday')]).toEqual([500, undefined, true])
})
