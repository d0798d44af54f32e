/*
 * Runs useMeeting on a fake clock against a faked apiFetch, whose queued answers play a backend
 * that learns of a new meeting bit by bit. Each test moves time forward and then looks at what the
 * hook returns and how often it asked. The query cache is shared by the tests, so it is emptied
 * after each one; otherwise the m1 of one test would answer the next.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer, fakeDesktopBridge } from '../../base/testing/fake-desktop-bridge.ts'
import { noteIdOf } from './meeting-relationship-fields.ts'
import { useMeeting } from './use-meeting.ts'

const notFound = answer(404, { detail: 'Not found' })
/**
 * Without a noteId the list of related notes is empty, which is how a meeting looks that is there
 * before its note.
 */
const listed = (title: string, noteId?: string) =>
  answer(200, {
    list_data: [{ data: { id: 'm1', title }, related_records: { dca__note__to__meeting: noteId ? [{ data: { id: noteId } }] : [] } }]
  })
/**
 * Timers and the promises they set off run inside act, so the hook has rendered their outcome
 * before the next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

let apiFetch: ReturnType<typeof fakeDesktopBridge>['apiFetch']

beforeEach(() => {
  vi.useFakeTimers()
  apiFetch = fakeDesktopBridge().apiFetch
})
// The hook is unmounted while the fake clock still runs, so its timers are cleared on the clock
// that set them.
afterEach(() => {
  cleanup()
  queryClient.clear()
  vi.useRealTimers()
})

/**
 * The id is a render prop, so rerender('m2') hands another meeting to the same hook instance, with
 * the state it already holds.
 */
function readFresh(meetingId = 'm1') {
  return renderHook((id) => useMeeting(id, { freshlyCreated: true }), { initialProps: meetingId })
}

// The last answer repeats without end, so exactly 3 calls (404, no note, note) show that the
// polling stopped by itself once the note was there.
it('asks for a fresh meeting until it is there with its note, and then no more', async () => {
  apiFetch.mockResolvedValueOnce(notFound).mockResolvedValueOnce(listed('Call')).mockResolvedValue(listed('Call', 'n1'))
  const { result } = readFresh()
  await pass(100)
  expect(result.current).toMatchObject({ isLoading: true, error: null, meeting: undefined })
  await pass(500)
  expect(result.current).toMatchObject({ isLoading: true, meeting: { title: 'Call' } })
  await pass(3000)
  expect([result.current.isLoading, noteIdOf(result.current.record), apiFetch.mock.calls.length]).toEqual([false, 'n1', 3])
})

it('keeps the note through an answer without it, but not for another meeting', async () => {
  apiFetch.mockResolvedValueOnce(listed('Call', 'n1')).mockResolvedValueOnce(listed('Renamed')).mockResolvedValue(notFound)
  const { result, rerender } = readFresh()
  await pass(100)
  // A plain refetch opens the waiting window again, and only within it is an earlier note merged
  // into an answer that lacks one.
  await act(() => result.current.refetch())
  await pass(100)
  expect([result.current.meeting?.title, noteIdOf(result.current.record)]).toEqual(['Renamed', 'n1'])
  rerender('m2')
  expect(result.current.record).toBeUndefined()
})

it('gives up after five seconds without an error, and waits again only when it is told to', async () => {
  apiFetch.mockResolvedValue(notFound)
  const { result } = readFresh()
  await pass(5100)
  await pass(100)
  // The 404 stays hidden after the window has closed, because no answer has ever brought data for
  // this fresh meeting.
  expect(result.current).toMatchObject({ isLoading: false, error: null, meeting: undefined })

  // mockClear forgets the calls but keeps the 404 answer, so the counts below start from zero.
  apiFetch.mockClear()
  await act(() => result.current.refetch({ restartPropagationWindow: false }))
  await pass(2000)
  expect([result.current.isLoading, apiFetch.mock.calls.length]).toEqual([false, 1])
  await act(() => result.current.refetch())
  await pass(2000)
  expect(result.current.isLoading).toBe(true)
  // The count includes the single request from before, so more than 3 means at least three new
  // ones within two seconds: polling is on again.
  expect(apiFetch.mock.calls.length).toBeGreaterThan(3)
})

// Here the meeting was read before the 404 came. With data in the cache and the window closed, the
// same answer counts as an error and takes the record away.
it('lets go of a meeting that is deleted later', async () => {
  apiFetch.mockResolvedValueOnce(listed('Call', 'n1')).mockResolvedValue(notFound)
  const { result } = readFresh()
  await pass(5100)
  expect(result.current.meeting?.title).toBe('Call')
  await act(() => result.current.refetch({ restartPropagationWindow: false }))
  await pass(100)
  expect(result.current).toMatchObject({ isLoading: false, error: { status: 404 }, meeting: undefined })
})

// Retries are off for a fresh meeting, so the failure shows within the first 100 ms.
it('reports any other failure at once', async () => {
  apiFetch.mockResolvedValue(answer(500, {}))
  const { result } = readFresh()
  await pass(100)
  expect(result.current).toMatchObject({ isLoading: false, error: { status: 500 } })
})

// Disabling the query is not enough, since a refetch by hand runs a disabled query too; the hook's
// own refetch has to turn the draft's id away.
it('never sends the id of a local draft', async () => {
  const { result } = readFresh('new-note-1')
  await act(() => result.current.refetch())
  await pass(1000)
  expect(apiFetch).not.toHaveBeenCalled()
})
