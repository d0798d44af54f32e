/*
 * Runs the list and action hooks together in a small component against faked replies, to see that
 * a change reaches the drawn titles. Each test starts signed in, with two pages of chats and one
 * quick question kept on the device.
 */
import { act, screen } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { useChatActions } from './use-chat-actions.ts'
import { useChatList } from './use-chat-list.ts'

/**
 * What the hooks returned in the latest drawing, for the tests to call from outside the component.
 */
let shown: ReturnType<typeof useChatList> & ReturnType<typeof useChatActions>

function Titles() {
  const list = { ...useChatList(), ...useChatActions() }
  // Set after each commit, so a test that has awaited a drawing sees that drawing's values and not
  // older ones.
  useLayoutEffect(() => void (shown = list))
  return <p>{list.chats.map(({ data }) => data.title).join(' ')}</p>
}

beforeEach(() => {
  // Chat b is on both pages, as if it had moved down between the two readings.
  const pages = [
    ['a', 'b'],
    ['b', 'c']
  ]
  // Pages count from 1, hence the - 1 into the array.
  fakeReplies({
    '/chat/_list': ({ cursor: { page_index } }: { cursor: { page_index: number } }) =>
      answer(200, {
        list_data: pages[page_index - 1]?.map((id) => ({ data: { id, title: id } })),
        cursor: { page_index, total_page_number: 2 }
      }),
    '/chat/a': () => answer(500, { detail: 'Down' })
  })
  const index = useMeetingChatIndexStore.getState()
  index.initializeIdentity('acme:ann')
  index.upsertThread('meeting', { chatId: 'q', title: 'quick', lastMessagedAt: null, agent: 'fastMeetingQAChat' })
  renderSignedIn(<Titles />)
})

test('a chat that moves between pages is listed once, and quick questions come last', async () => {
  await screen.findByText('a b quick')
  await act(() => shown.fetchNextPage())
  await screen.findByText('a b c quick')
  expect(shown.hasNextPage).toBe(false)
})

test('quick questions are renamed on this device, and a chat that the backend lacks counts as deleted', async () => {
  await act(() => shown.renameChat('q', 'renamed'))
  await screen.findByText('a b renamed')
  // No reply is set up for this chat, and deleteChat takes a 404 as done.
  await act(() => shown.deleteChat('q'))
  await screen.findByText('a b')
  expect(useMeetingChatIndexStore.getState().meetings.meeting?.threads ?? []).toEqual([])
})

test('what the backend refuses is told', async () => {
  // The two actions fail differently: deleteChat rejects with the backend's error, while
  // toggleStar resolves to false and shows the toast itself.
  await expect(shown.deleteChat('a')).rejects.toEqual({ detail: 'Down' })
  expect(await act(() => shown.toggleStar('a', false))).toBe(false)
  await screen.findByText("Couldn't unpin chat")
})
