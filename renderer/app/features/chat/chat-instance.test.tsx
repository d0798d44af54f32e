import { act, fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { useChatInstanceStore } from '../chat-state/chat-instance-store.ts'
import { setRecordedMeetingCheck } from '../chat-state/meeting-chat-agent.ts'
import { ChatInstance } from './chat-instance.tsx'
import './quick-questions/fast-meeting-qa-chat-instance.tsx'

vi.mock('#packages/chat-core/index.ts', async (original) => ({
  ...(await original()),
  PartyKitAgentTransport: (await import('./testing/fake-transport.ts')).FakeTransport
}))

function Chats() {
  const { chatInstances } = useChatInstanceStore()
  return chatInstances.map((chat) => <ChatInstance key={chat.instanceId} {...chat} isActive />)
}

test('what is asked about a new note is asked about its meeting, once that is there', async () => {
  const sent = fakeReplies({
    '/qa/session': () => answer(200, { session_id: null }),
    '/qa': () => answer(200, { success: true }),
    '/meetings/_list': () => answer(200, { list_data: [] })
  })
  setRecordedMeetingCheck(() => true)
  useChatInstanceStore.getState().openMeetingChat('new-note-1')
  renderSignedIn(<Chats />)
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Who spoke?' } })
  act(() => useChatInstanceStore.getState().meetingMade('new-note-1', 'm'))
  await vi.waitFor(() => {
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
    expect(sent('/qa')).toMatchObject([{ question: 'Who spoke?' }])
  })
})
