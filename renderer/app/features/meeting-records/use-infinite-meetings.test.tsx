/*
 * Runs the endless list of past meetings against a faked backend, and checks which pages it asks
 * for, in what order, and what is on screen meanwhile. openList renders the list and loads its
 * first page; the tests then change the ids or the backend's answers and act through the handles
 * it returns.
 */
import { act } from '@testing-library/react'
import { useEffect } from 'react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { meetingsOfPages, useInfinitePastMeetings } from './use-infinite-meetings.ts'

/** A list over a backend whose pages hold two meetings. Its last three are in sight. */
async function openList(ids: string[], cursorOf = (page_index: number): object => ({ page_index, has_more: page_index * 2 < ids.length })) {
  const asked: number[] = []
  // Looked up at each request, so a test can replace it midway to hold answers back.
  const backend = { async answer(_page: number) {} }
  fakeReplies({
    async _list_grouped({ cursor: { page_index } }) {
      asked.push(page_index)
      await backend.answer(page_index)
      // Pages count from 1, so page 2 of 'abcde' is slice(2, 4), 'cd'. The ids are read at the
      // time of the answer, so changing the array changes the backend.
      const list_data = ids.slice(page_index * 2 - 2, page_index * 2).map((id) => ({ primary_meeting: { data: { id } } }))
      return answer(200, { list_data, cursor: cursorOf(page_index) })
    }
  })
  const shown: { query?: ReturnType<typeof useInfinitePastMeetings>; texts: string[] } = { texts: [] }
  function List() {
    const query = useInfinitePastMeetings()
    const meetings = meetingsOfPages(query.pages)
    const text = meetings.map(({ data }) => data.id).join('')
    // Without dependencies this runs after each render, which keeps the query handle and the
    // meetings in sight current.
    useEffect(() => {
      shown.query = query
      query.setInSight(meetings.slice(-3))
    })
    useEffect(() => void shown.texts.push(text), [text])
    return text
  }
  const view = renderSignedIn(<List />)
  /** Answers with the pages that were asked for meanwhile. */
  async function after(action: () => unknown): Promise<number[]> {
    await act(async () => await action())
    await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
    // Emptying the record makes each call return only the pages asked for since the last one.
    return asked.splice(0)
  }
  await after(() => {})
  return {
    after,
    asked,
    backend,
    /** All that was on screen since the last call. */
    texts: () => shown.texts.splice(0),
    shows: (text: string) => vi.waitFor(() => expect(view.container.textContent).toBe(text)),
    query: () => shown.query!,
    loadMore: () => after(() => shown.query!.fetchNextPage()),
    // A new key makes React mount a new list in place of the old, while the query cache stays.
    reopen: () => view.rerender(<List key={Math.random()} />),
    leave: () => view.rerender(null)
  }
}

it('asks for each page once, and shows a meeting once that has moved on to the next', async () => {
  const ids = 'abcde'.split('')
  const list = await openList(ids)
  expect(await list.loadMore()).toEqual([2])
  // All moves on by one, so page 3 is now 'de' and brings 'd' a second time.
  ids.unshift('z')
  expect([await list.loadMore(), await list.loadMore()]).toEqual([[3], []])
  await list.shows('abcde')
})

it.each([
  ['no page', {}, [[], []]],
  ['the first page every time', { page_index: 1 }, [[2], []]]
])('comes to an end with a backend that names %s', async (_case, cursor, asked) => {
  // has_more stays true, so the cursor alone must end the list: without a page there is no next
  // one, and page 2 that calls itself page 1 leads nowhere new.
  const list = await openList('abcdef'.split(''), () => ({ ...cursor, has_more: true }))
  expect([await list.loadMore(), await list.loadMore()]).toEqual(asked)
})

it('reads every loaded page anew on return to the list and to the window, first what is on screen', async () => {
  const ids = 'abcdefgh'.split('')
  const list = await openList(ids)
  for (let page = 2; page <= 4; page++) await list.loadMore()
  await list.shows('abcdefgh')
  ids[3] = 'x'
  // In sight are 'fgh' on pages 3 and 4, which are therefore read before page 2.
  expect(await list.after(list.reopen)).toEqual([1, 3, 4, 2])
  await list.shows('abcxefgh')
  // Five meetings are left for four loaded pages, so page 4 comes back empty.
  ids.splice(0, 3)
  expect(await list.after(() => window.dispatchEvent(new Event('visibilitychange')))).toEqual([3, 4, 1, 2])
  await list.shows('xefgh')
})

it('goes on to the next page while others are read anew, and ends the reading when it is left', async () => {
  const list = await openList('abcdefgh'.split(''))
  await list.loadMore()
  await list.loadMore()
  await list.shows('abcdef')
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  list.backend.answer = () => answered
  await act(async () => list.reopen())
  const more = list.query().fetchNextPage()
  // Page 1 is being read anew and has no answer yet; page 4 goes out without waiting for it.
  await vi.waitFor(() => expect(list.asked).toEqual([1, 4]))
  await act(async () => list.leave())
  answer()
  await more
  await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
  // The answers came after the list was left, so pages 2 and 3 are not read any more.
  expect(list.asked).toEqual([1, 4])
})

it('shows neighbouring pages together, so that no meeting in sight goes and comes back', async () => {
  const ids = 'abcdefghijkl'.split('')
  const list = await openList(ids)
  for (let page = 2; page <= 6; page++) await list.loadMore()
  await list.shows('abcdefghijkl')
  list.texts()
  // Page 6 answers well after its neighbour, which would show if page 5 were taken in alone.
  list.backend.answer = (page) => new Promise((resolve) => setTimeout(resolve, page === 6 ? 50 : 10))
  ids.unshift('y', 'z')
  expect(await list.after(() => window.dispatchEvent(new Event('visibilitychange')))).toHaveLength(6)
  await list.shows('yzabcdefghij')
  // Two meetings in front turn page 5 from 'ij' into 'gh' and page 6 from 'kl' into 'ij'. With
  // only page 5 new, 'ij' would vanish until page 6 came.
  expect(list.texts().map((text) => text.slice(-4))).toEqual(['ghij', 'ghij', 'ghij'])
})
