import { act } from '@testing-library/react'
import { useEffect } from 'react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { meetingsOfPages, useInfinitePastMeetings } from './use-infinite-meetings.ts'

/** A list over a backend whose pages hold two meetings. */
async function openList(ids: string[], cursorOf = (page_index: number): object => ({ page_index, has_more: page_index * 2 < ids.length })) {
  const asked: number[] = []
  fakeReplies({
    _list_grouped({ cursor: { page_index } }) {
      asked.push(page_index)
      const list_data = ids.slice(page_index * 2 - 2, page_index * 2).map((id) => ({ primary_meeting: { data: { id } } }))
      return answer(200, { list_data, cursor: cursorOf(page_index) })
    }
  })
  const shown: { query?: ReturnType<typeof useInfinitePastMeetings> } = {}
  function List() {
    const query = useInfinitePastMeetings()
    useEffect(() => void (shown.query = query))
    return meetingsOfPages(query.data?.pages).map(({ data }) => data.id)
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
    shows: (text: string) => vi.waitFor(() => expect(view.container.textContent).toBe(text)),
    loadMore: () => after(() => shown.query!.fetchNextPage()),
    comeBack: () => after(() => view.rerender(<List key={Math.random()} />))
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

it('reads every loaded page anew on return to the list and to the window', async () => {
  const ids = 'abcde'.split('')
  const list = await openList(ids)
  await list.loadMore()
  await list.loadMore()
  ids.splice(3, 1)
  expect(await list.comeBack()).toEqual([1, 2])
  await list.shows('abce')
  ids[2] = 'x'
  expect(await list.after(() => window.dispatchEvent(new Event('visibilitychange')))).toEqual([1, 2])
  await list.shows('abxe')
})
