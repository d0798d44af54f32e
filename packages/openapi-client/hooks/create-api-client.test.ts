// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createApiClient } from './create-api-client.ts'

const BASE = 'https://app'

/**
 * Each test sets this to choose the backend's reply. The mock looks it up at every request, so it
 * may be set after `api` was made.
 */
let answer: (url: string, init: RequestInit) => Response
const fetch = vi.fn(async (url: string, init: RequestInit) => answer(url, init))
const logError = vi.fn()
const toast = vi.fn()
let queryClient: QueryClient
let api: ReturnType<typeof createApiClient>

const json = (content: unknown, status = 200) => new Response(JSON.stringify(content), { status })

beforeEach(() => {
  // Clears the recorded calls but keeps the implementation of `fetch`, which still replies through
  // `answer`.
  vi.clearAllMocks()
  answer = () => json({})
  // By default a failed query is tried again after growing pauses, the first of which alone would
  // use up the second that `waitFor` allows. A new cache for each test also keeps the keys of one
  // out of the next.
  queryClient = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  api = createApiClient({ baseUrl: BASE, queryClient, fetch, logError, toast })
})

/**
 * The cache lists its queries in the order they were added, so the expected keys have to stand in
 * the order in which the hooks are called.
 */
const keys = () =>
  queryClient
    .getQueryCache()
    .getAll()
    .map((query) => query.queryKey)

describe('a read hook', () => {
  it('caches what it read under the type of the records and the request', async () => {
    answer = () => json({ list_data: [] })
    const { result } = renderHook(() => {
      const { MeetingService, NoteService, OrganizationService, ObjectMetadataService } = api
      // All hooks are called in one component, in a fixed order, so that they fill the same cache.
      return [
        MeetingService.useListMeetingsV2({ requestOptions: { body: { record_id: 'm1' } } }),
        MeetingService.useListMeetingsV2({ requestOptions: { body: { record_id: '' } } }),
        MeetingService.useListMeetingsV2({ requestOptions: { body: {}, id: 'mine' } }),
        MeetingService.useGetTranscripts({ requestOptions: { path: { meeting_id: 'm1' } } }),
        NoteService.useListNotes({ requestOptions: { body: { record_id: 'n1' } } }),
        OrganizationService.useGetOrganization({ requestOptions: { path: { organization_id: 'o1' } } }),
        ObjectMetadataService.useListAiRecsByRecords({
          requestOptions: { body: { filter: { record_ids_by_identifier: {}, statuses: [], operations: [] } } }
        })
      ]
    })
    await waitFor(() => expect(result.current.every((query) => query.isSuccess)).toBe(true))
    // Compares only the named parameters. For `listAiRecsByRecords` the body is therefore left out
    // of the comparison, and only the name and the base URL count.
    const params = (_id: string, more: object) => expect.objectContaining({ _id, baseUrl: BASE, ...more })
    expect(keys()).toEqual([
      ['meeting', 'detail', 'm1', params('listMeetingsV2', { body: { record_id: 'm1' } })],
      ['meeting', 'detail', '', params('listMeetingsV2', { body: { record_id: '' } })],
      ['meeting', 'list', 'mine', params('listMeetingsV2', { body: {} })],
      [{ _id: 'getTranscripts', baseUrl: BASE, path: { meeting_id: 'm1' } }],
      ['note', 'list', params('listNotes', { body: { record_id: 'n1' } })],
      ['organization', 'detail', params('getOrganization', { path: { organization_id: 'o1' } })],
      [params('listAiRecsByRecords', {})]
    ])
  })

  it('takes an empty answer for one, not for a failure', async () => {
    // The reply's body is the text `null`, which parses to a value. A query may hold null as its
    // data, whereas undefined would count as a failure.
    answer = () => json(null)
    const options = { requestOptions: { path: { meeting_id: 'm1' } } }
    const { result } = renderHook(() => api.MeetingService.useGetActiveLocalMeetingSession(options))
    await waitFor(() => expect(result.current.isSuccess).toBe(true))
    expect(result.current.data).toBeNull()
  })

  // The refusals are made once, when the table is read, and a response's body can be read only
  // once, so each case may send just one request. The first case shows that the HTTP status wins
  // over a `status` in the body: 'x' becomes 404. In the third, 600 characters of text are cut to
  // 512.
  it.each([
    ['a missing record', json({ detail: 'No such meeting', status: 'x' }, 404), { detail: 'No such meeting', status: 404 }],
    ['a refused body', json({ detail: [{ loc: ['title'] }] }, 422), { detail: [{ loc: ['title'] }], status: 422 }],
    ['a page of text', new Response('x'.repeat(600), { status: 500 }), { error: 'x'.repeat(512), status: 500 }],
    ['no record at all', json(null, 500), { error: 'null', status: 500 }]
  ])('gives %s with the status', async (_, refusal, error) => {
    answer = () => refusal
    const { result } = renderHook(() => api.MeetingService.useGetTranscripts({ requestOptions: { path: { meeting_id: 'm1' } } }))
    await waitFor(() => expect(result.current.isError).toBe(true))
    expect(result.current.error).toEqual(error)
    // Only write hooks log and show failures by themselves; a failed read is left to the component
    // that shows it.
    expect(logError).not.toHaveBeenCalled()
  })

  it('gives a lost connection as the exception that it is', async () => {
    const lost = new TypeError('Failed to fetch')
    // Holds for the next request only; later ones go through `answer` again.
    fetch.mockRejectedValueOnce(lost)
    const { result } = renderHook(() => api.MeetingService.useGetActiveMeetingsFromLocalSessions({}))
    await waitFor(() => expect(result.current.isError).toBe(true))
    // `toBe` asks for the same object, so the exception must arrive unwrapped and without a status
    // added.
    expect(result.current.error).toBe(lost)
  })
})

describe('a write hook', () => {
  // A successful refetch would clear the mark, but entries without a mounted hook aren't
  // refetched, so here it stays to be seen.
  const stale = () =>
    queryClient
      .getQueryCache()
      .getAll()
      .filter((query) => query.state.isInvalidated)
      .map((query) => query.queryKey)

  it('makes the lists and records of the changed type stale, and nothing else', async () => {
    const meetings = [
      ['meeting', 'list', { _id: 'a' }],
      ['meeting', 'detail', 'm2', { _id: 'b' }]
    ]
    // Puts entries in the cache without any request. The note and the transcript are there to show
    // what must stay untouched.
    for (const key of [...meetings, ['note', 'list'], [{ _id: 'getTranscripts' }]]) queryClient.setQueryData(key, 1)
    answer = () => json({ id: 'm1' })
    const { result } = renderHook(() => api.MeetingService.usePatchMeeting())
    await act(() => result.current.mutateAsync({ path: { meeting_id: 'm1' }, body: { title: 'New' } }))
    // The write changes 'm1', yet the entry of 'm2' is stale too: the key `['meeting', 'detail']`
    // is a prefix of every meeting's record.
    expect(stale()).toEqual(meetings)
  })

  it('loads an open record anew once', async () => {
    // The list is read with POST, so PATCH alone tells the write from the read. The `id` in its
    // answer is what leads the success handler to the open record.
    answer = (_, { method }) => json(method === 'PATCH' ? { id: 'm1' } : { list_data: [] })
    const { result } = renderHook(() => ({
      read: api.MeetingService.useListMeetingsV2({ requestOptions: { body: { record_id: 'm1' } } }),
      write: api.MeetingService.usePatchMeeting()
    }))
    await waitFor(() => expect(result.current.read.isSuccess).toBe(true))
    await act(() => result.current.write.mutateAsync({ path: { meeting_id: 'm1' }, body: { title: 'New' } }))
    // The write doesn't wait for the refetch that it sets off, so the calls may be counted only
    // once nothing is being fetched.
    await waitFor(() => expect(queryClient.isFetching()).toBe(0))
    // The open record matches two invalidations, 'detail' and 'detail' with 'm1'. The second
    // leaves the running refetch alone; if it cancelled it, another POST would follow.
    expect(fetch.mock.calls.map(([, { method }]) => method)).toEqual(['POST', 'PATCH', 'POST'])
  })

  it('lays what the call brings over what the hook was given', async () => {
    const { result } = renderHook(() => api.MeetingService.usePatchMeeting({ requestOptions: { path: { meeting_id: 'm1' } } }))
    // The path was given to the hook, so the call needs to bring only the body.
    await act(() => result.current.mutateAsync({ body: { title: 'New' } }))
    // The call's `path` replaces the hook's as a whole, so the request goes to 'm2'.
    await act(() => result.current.mutateAsync({ path: { meeting_id: 'm2' }, body: {} }))
    expect(fetch.mock.calls).toMatchObject([
      [`${BASE}/api/v1/meetings/m1`, { body: '{"title":"New"}' }],
      [`${BASE}/api/v1/meetings/m2`, { body: '{}' }]
    ])
  })

  it('logs and reports a conflict, then tells the caller', async () => {
    const conflict = { detail: 'Already recording', body: { error_response_type: 'CONFLICT' } }
    answer = () => json(conflict, 409)
    const onError = vi.fn()
    const { result } = renderHook(() => api.LocalMeetingSessionService.useStartLocalMeetingSession({ mutationOptions: { onError } }))
    const variables = { body: { meeting_id: 'm1' } }
    const error = { ...conflict, status: 409 }
    // `mutateAsync` rejects even though the failure has been logged and shown, so the rejection
    // has to be expected inside `act`.
    await act(() => expect(result.current.mutateAsync(variables)).rejects.toEqual(error))
    const tags = {
      operation: 'startLocalMeetingSession',
      service: 'LocalMeetingSessionService',
      method: 'startLocalMeetingSessionApiV1LocalMeetingSessionsStartPost'
    }
    // The tags also hold a fixed entry that marks the hooks as their source, hence the partial
    // match.
    expect(logError).toHaveBeenCalledExactlyOnceWith(error, { payload: variables, tags: expect.objectContaining(tags) })
    expect(toast).toHaveBeenCalledExactlyOnceWith({ error })
    expect(onError).toHaveBeenCalledOnce()
  })

  // The three cases part false, null and a record. False shows nothing but still logs. Null counts
  // as not set, so the usual toast appears, while `errorReporting` keeps the log at 0. A record is
  // shown in place of the usual toast, without the error in it.
  it.each([
    [{ errorNotification: false as const }, 1, []],
    [{ errorNotification: null, errorReporting: false }, 0, [[{ error: { status: 500 } }]]],
    [{ errorNotification: { title: 'Oh' } }, 1, [[{ title: 'Oh' }]]]
  ])('reports a failure as %j asks', async (mutationOptions, logged, shown) => {
    // An empty object as the body leaves only the status in the error, which gives `{ status: 500
    // }`.
    answer = () => json({}, 500)
    const { result } = renderHook(() => api.MeetingService.useAttachBot({ mutationOptions }))
    const body = { meeting_id: 'm1', is_verbal_consent_granted: true, starts_at: '' }
    await act(() => expect(result.current.mutateAsync({ body })).rejects.toBeDefined())
    expect(logError).toHaveBeenCalledTimes(logged)
    expect(toast.mock.calls).toEqual(shown)
  })

  // One handler throws at once and the other returns a rejected promise. Both must end in the log,
  // and neither in the result of the write.
  it.each([
    [
      'throws',
      () => {
        throw new Error('handler')
      }
    ],
    ['rejects', () => Promise.reject(new Error('handler'))]
  ])('stays successful when a handler %s', async (_, onSuccess) => {
    answer = () => json({ id: 'n1' })
    const { result } = renderHook(() => api.NoteService.useCreateNote({ mutationOptions: { onSuccess } }))
    const body = { title: '', note_html: '', meeting_ids: [] }
    await act(async () => expect(await result.current.mutateAsync({ body })).toEqual({ id: 'n1' }))
    await waitFor(() => expect(result.current.isSuccess).toBe(true))
    // The handler's own error is logged. No toast appears, since that would tell the user that the
    // note wasn't saved.
    expect(logError).toHaveBeenCalledExactlyOnceWith(new Error('handler'), expect.anything())
    expect(toast).not.toHaveBeenCalled()
  })

  it('succeeds on an answer without content', async () => {
    answer = () => new Response(null, { status: 204 })
    queryClient.setQueryData(['calendar_event', 'detail'], 1)
    const options = { requestOptions: { path: { calendar_event_id: 'e1' } } }
    const { result } = renderHook(() => api.CalendarService.useDeleteCalendarEvent(options))
    // The operation has no body and the hook already has its path, so the call brings nothing. The
    // handlers then get undefined as variables and must look for an id without failing.
    await act(() => result.current.mutateAsync())
    // No id can be found here, but the operation has no `resolveId` either, so the records of the
    // type are made stale as a whole.
    expect(stale()).toEqual([['calendar_event', 'detail']])
    expect(logError).not.toHaveBeenCalled()
  })
})
