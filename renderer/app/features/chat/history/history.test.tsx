import { fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { GLOBAL_DOCK_SCOPE } from '../../chat-state/dock-store.ts'
import { ArtifactsCanvas } from '../canvas/files/artifacts-canvas.tsx'
import { ChatHistoryPanel } from './chat-history-panel.tsx'
import { ScopedRecentChatsMenu } from './scoped-recent-chats-menu.tsx'

beforeEach(() => {
  fakeReplies({})
  queryClient.setDefaultOptions({ queries: { retry: false } })
})

it.each([
  [<ScopedRecentChatsMenu key="" scope={GLOBAL_DOCK_SCOPE} />, "Couldn't load your chats"],
  [<ArtifactsCanvas key="" chatId="c" onClose={() => {}} />, 'Failed to list directory']
])('does not call a list empty that failed: %#', async (list, failure) => {
  renderSignedIn(list)
  await screen.findByText(failure)
  expect(screen.queryByText(/yet$/)).toBeNull()
})

it('says that a search failed', async () => {
  renderSignedIn(<ChatHistoryPanel />)
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'price' } })
  await screen.findByText('Search failed', {}, { timeout: 10_000 })
  expect(screen.queryByText('No results found')).toBeNull()
})

it('says why no new chat can begin', async () => {
  useChatInstanceStore.setState({ createInstance: () => null })
  onTestFinished(() => useChatInstanceStore.setState(useChatInstanceStore.getInitialState()))
  renderSignedIn(<ScopedRecentChatsMenu scope={GLOBAL_DOCK_SCOPE} />)
  fireEvent.click(screen.getByText('New chat'))
  expect(await screen.findByText('Too many active chats')).toBeDefined()
})
