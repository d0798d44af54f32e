/*
 * Renders the lists, the search and the rename field as a signed-in user gets them, and checks the
 * text they show, the requests they send and the searches they report. Backend replies are faked
 * by address. A test that expects a failure gives no reply of its own.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { GLOBAL_DOCK_SCOPE } from '../../dock-state/dock-store.ts'
import { ArtifactsCanvas } from '../canvas/files/artifacts-canvas.tsx'
import { ChatHistoryRow } from '../lists/chat-history-row.tsx'
import { ChatHistoryPanel } from './chat-history-panel.tsx'
import { ScopedRecentChatsMenu } from './scoped-recent-chats-menu.tsx'

beforeEach(() => {
  fakeReplies({})
  // By default a failed query is tried again several times with growing pauses, and the failure
  // text would come too late for the tests that wait for it.
  queryClient.setDefaultOptions({ queries: { retry: false } })
})

it.each([
  [<ScopedRecentChatsMenu key="" scope={GLOBAL_DOCK_SCOPE} />, "Couldn't load your chats"],
  [<ArtifactsCanvas key="" chatId="c" onClose={() => {}} />, 'Failed to list directory']
])('does not call a list empty that failed: %#', async (list, failure) => {
  renderSignedIn(list)
  await screen.findByText(failure)
  // The menu's text for an empty list, "No conversations yet", ends this way.
  expect(screen.queryByText(/yet$/)).toBeNull()
})

it('reports a search once it has settled, and not again when the next one is typed', async () => {
  const buckets: unknown[] = []
  // Keeps the result buckets of search events alone, in the order they are reported.
  vi.stubGlobal('__kiroaAnalyticsSink', {
    capture: (name: string, event: Record<string, unknown>) => name.endsWith('_searched') && buckets.push(event.result_count_bucket)
  })
  fakeReplies({ '=price': () => answer(200, [{ id: 'a', title: 'Prices' }]), '=seats': () => answer(200, []) })
  renderSignedIn(<ChatHistoryPanel />)
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })
  type('price')
  // The chat is called "Prices", but the match is highlighted in an element of its own, which
  // holds just "Price". The long timeout leaves room for the debounce.
  await screen.findByText('Price', {}, { timeout: 10_000 })
  type('')
  type('seats')
  await screen.findByText('No results found', {}, { timeout: 10_000 })
  // One hit falls in the bucket 1-5 and none in 0. Comparing the whole array also proves that
  // neither search was reported twice.
  await waitFor(() => expect(buckets).toEqual(['1-5', '0']))
})

it('leaves Enter and Escape to an input method while a chat is renamed', async () => {
  const sent = fakeReplies({ '/chat/a': () => answer(200, { id: 'a' }) })
  renderSignedIn(<ChatHistoryRow chatId="a" title="Old" dateText="" isStarred={false} onSelect={() => {}} />)
  fireEvent.keyDown(screen.getByLabelText('Chat actions'), { key: 'Enter' })
  fireEvent.click(await screen.findByText('Rename'))
  const field = await screen.findByRole('textbox')
  fireEvent.change(field, { target: { value: 'かか' } })
  // Had Enter saved, the unfinished text would be sent; had Escape cancelled, the field would be
  // gone before the next change.
  for (const key of ['Enter', 'Escape']) fireEvent.keyDown(field, { key, isComposing: true })
  fireEvent.change(field, { target: { value: '価格' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  await waitFor(() => expect(sent('/chat/a')).toEqual([{ title: '価格' }]))
})

it('says that a search failed', async () => {
  renderSignedIn(<ChatHistoryPanel />)
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'price' } })
  await screen.findByText('Search failed', {}, { timeout: 10_000 })
  // A failed search has no results either, so this tells the two cases apart.
  expect(screen.queryByText('No results found')).toBeNull()
})

it('says why no new chat can begin', async () => {
  useChatInstanceStore.setState({ createInstance: () => null })
  // The store is shared by the tests of this file, so it is restored even when the test fails.
  onTestFinished(() => useChatInstanceStore.setState(useChatInstanceStore.getInitialState()))
  renderSignedIn(<ScopedRecentChatsMenu scope={GLOBAL_DOCK_SCOPE} />)
  fireEvent.click(screen.getByText('New chat'))
  expect(await screen.findByText('Too many active chats')).toBeDefined()
})
