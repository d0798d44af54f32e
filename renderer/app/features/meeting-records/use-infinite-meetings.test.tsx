import { act } from '@testing-library/react'
import { useEffect } from 'react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { meetingsOfPages, useFreshPages, useInfinitePastMeetings } from './use-infinite-meetings.ts'

/** A list over a backend whose pages hold two meetings. Its end is on screen. */
async function openList(ids: string[], cursorOf = (page_index: number): object => ({ page_index, has_more: page_index * 2 < ids.length })) {
  const asked: number[] = []
  const backend = { answersFrom: Promise.resolve() }
  fakeReplies({
    async _list_grouped({ cursor: { page_index } }) {
      asked.push(page_index)
      await backend.answersFrom
      const list_data = ids.slice(page_index * 2 - 2, page_index * 2).map((id) => ({ primary_meeting: { data: { id } } }))
      return answer(200, { list_data, cursor: cursorOf(page_index) })
    }
  })
  const shown: { query?: ReturnType<typeof useInfinitePastMeetings> } = {}
  function List() {
    const query = useInfinitePastMeetings()
    useEffect(() => void (shown.query = query))
    const meetings = meetingsOfPages(query.pages)
    useFreshPages(query.pagesOf(meetings.slice(-1)))
    return meetings.map(({ data }) => data.id)
  }
  const view = renderSignedIn(<List />)
  /** Answers with the pages that were asked for meanwhile. */
  async function after(action: () => unknown): Promise<number[]> {
    await act(async () => await action())
    await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
    return asked.splice(0)
  }
  await after(() => {})
  return {
    after,
    asked,
    backend,
    shows: (text: string) => vi.waitFor(() => expect(view.container.textContent).toBe(text)),
    query: () => shown.query!,
    loadMore: () => after(() => shown.query!.fetchNextPage()),
    reopen: () => view.rerender(<List key={Math.random()} />),
    leave: () => view.rerender(null)
  }
}

it('asks for each page once, and shows a meeting once that has moved on to the next', async () => {
  const ids = 'abcde'.split('')
  const list = await openList(ids)
  expect(await list.loadMore()).toEqual([2])
  ids.unshift('z')
  expect([await list.loadMore(), await list.loadMore()]).toEqual([[3], []])
  await list.shows('abcde')
})

it.each([
  ['no page', {}, [[], []]],
  ['the first page every time', { page_index: 1 }, [[2], []]]
])('comes to an end with a backend that names %s', async (_case, cursor, asked) => {
  const list = await openList('abcdef'.split(''), () => ({ ...cursor, has_more: true }))
  expect([await list.loadMore(), await list.loadMore()]).toEqual(asked)
})

it('reads every loaded page anew on return to the list and to the window, first what is on screen', async () => {
  const ids = 'abcdefgh'.split('')
  const list = await openList(ids)
  for (let page = 2; page <= 4; page++) await list.loadMore()
  await list.shows('abcdefgh')
  ids[3] = 'x'
  expect(await list.after(list.reopen)).toEqual([1, 4, 2, 3])
  await list.shows('abcxefgh')
  ids.splice(0, 3)
  expect(await list.after(() => window.dispatchEvent(new Event('visibilitychange')))).toEqual([1, 4, 2, 3])
  await list.shows('xefgh')
})

it('goes on to the next page while others are read anew, and ends the reading when it is left', async () => {
  const list = await openList('abcdefgh'.split(''))
  await list.loadMore()
  await list.loadMore()
  await list.shows('abcdef')
  let answer = () => {}
  list.backend.answersFrom = new Promise((resolve) => (answer = resolve))
  await act(async () => list.reopen())
  const more = list.query().fetchNextPage()
  await vi.waitFor(() => expect(list.asked).toEqual([1, 3, 4]))
  await act(async () => list.leave())
  answer()
  await more
  await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
  expect(list.asked).toEqual([1, 3, 4])
})
