/*
 * Drives the chat instance store through its actions and reads the result from fresh state: which
 * chats are open, which is active and what badge each has. The meeting index, canvas and panel
 * stores are the real ones, and only the backend call that marks a chat as read is mocked. The
 * stores outlive a test, so the setup below clears them before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { ChatService } from '#packages/openapi-client/index.ts'
import { useAskKiroaPanelStore } from './ask-kiroa-panel-store.ts'
import { useChatCanvasStore } from './canvas/chat-canvas-store.ts'
import { useChatInstanceStore } from './chat-instance-store.ts'
import { selectActiveInstance } from './chat-instances.ts'
import { clearFastMeetingQAChatState } from './clear-fast-meeting-qa-chat-state.ts'
import { setRecordedMeetingCheck } from './meeting-chat-agent.ts'
import { useMeetingChatIndexStore } from './meeting-chat-index-store.ts'

/**
 * A snapshot, used for its actions alone. Its data would be out of date after the first change,
 * which is why the helpers below call `getState` each time.
 */
const chats = useChatInstanceStore.getState()
const active = () => selectActiveInstance(useChatInstanceStore.getState())
const openChatIds = () => useChatInstanceStore.getState().chatInstances.map(({ chatId }) => chatId)
const badge = (chatId: string) => useChatInstanceStore.getState().chatNotifyStatus[chatId]
/**
 * Fifteen chats fill the store: opening one more has to close another or fail.
 */
const openFifteen = () => Array.from({ length: 15 }, (_, index) => chats.createInstance(`c${index}`)!)
/**
 * The call fails throughout, so the tests also show that a badge turns to read without the
 * backend's consent.
 */
const markRead = vi.spyOn(ChatService, 'updateChatApiV1ChatChatIdPatch').mockRejectedValue(new Error('offline'))

beforeEach(() => {
  // Each reading of the clock is one later than the last, so no two chats are looked at in the
  // same millisecond and the order is certain.
  let now = 0
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  markRead.mockClear()
  // Storage is emptied before the index takes up its identity, so no meeting of an earlier test
  // can come back.
  localStorage.clear()
  clearFastMeetingQAChatState()
  setRecordedMeetingCheck(() => false)
  useMeetingChatIndexStore.getState().initializeIdentity('acme:ann')
})

it('makes room by closing the idle chat that was looked at longest ago', () => {
  const [first, second] = openFifteen()
  // Looking at c0 again makes it recent, and c1 is streaming, which leaves c2 as the oldest idle
  // chat. It is the one missing below.
  chats.switchToInstance(first!)
  chats.syncHookStatus(second!, 'streaming')
  chats.createInstance('new')
  expect(openChatIds().slice(0, 3)).toEqual(['c0', 'c1', 'c3'])
  expect(active()?.chatId).toBe('new')
})

it('gives up the active chat last, and never one that is answering', () => {
  // c0 to c13 are busy, so c14 is the only one that can go, although it is active.
  for (const id of openFifteen().slice(0, 14)) chats.syncHookStatus(id, 'submitted')
  chats.syncHookStatus(chats.createInstance('new')!, 'streaming')
  expect(openChatIds().slice(13)).toEqual(['c13', 'new'])
  // Now all fifteen are busy. The two calls that need another place return false, while
  // `openGlobalChat` returns true and the active chat is then c13, which was open already.
  expect([chats.openGlobalChat(), chats.startNewMeetingChat('m'), chats.openChatInInstance('more')]).toEqual([true, false, false])
  expect(active()?.chatId).toBe('c13')
})

it('moves to a neighbour when the active chat goes, and to a new chat when the last is deleted', () => {
  const [a, b] = ['a', 'b', 'c', 'd'].map((chatId) => chats.createInstance(chatId)!)
  chats.switchToInstance(a!)
  chats.closeInstance(a!)
  expect(active()?.instanceId).toBe(b)
  chats.cleanupInstancesForChat('b')
  // Closing a chat keeps its badge, whereas cleaning up after a deleted chat removes it. Of the
  // remaining c and d, d becomes active.
  expect([active()?.chatId, badge('a'), badge('b')]).toEqual(['d', 'read', undefined])
  chats.cleanupInstancesForChat('c')
  chats.cleanupInstancesForChat('d')
  expect(active()).toMatchObject({ chatId: null, meetingId: null, title: 'New chat' })
})

it('opens the quick chat while a meeting is recorded and the full one after, also when the user comes back', () => {
  const open = (isRecorded: boolean) => {
    setRecordedMeetingCheck(() => isRecorded)
    chats.openMeetingChat('m')
    return active()!
  }
  chats.setInstanceChatId(open(false).instanceId, 'full')
  chats.setInstanceChatId(open(true).instanceId, 'quick')
  chats.setInstanceTitle(active()!.instanceId, 'Budget')
  // Returning to the full chat reuses its instance: there are still two, not three.
  expect([open(false).chatId, openChatIds()]).toEqual(['full', ['full', 'quick']])

  clearFastMeetingQAChatState()
  // Local storage is not emptied here, unlike in the setup, so the same identity can find its
  // meeting chats again after the instances are gone.
  useMeetingChatIndexStore.getState().initializeIdentity('acme:ann')
  expect(open(true)).toMatchObject({ chatId: 'quick', agent: 'fastMeetingQAChat', title: 'Budget' })
  chats.startNewMeetingChat('m')
  // A new id, as long as a UUID, shows that "quick" was not reopened. The meeting's full chat is
  // still found afterwards.
  expect(active()?.chatId).toHaveLength(36)
  expect(open(false)).toMatchObject({ chatId: 'full', agent: undefined, meetingId: 'm' })
})

it('ties a chat to its first meeting only, and to none that is still a draft', () => {
  chats.setInstanceChatId(chats.createInstance(null, { meetingId: 'new-note-1' })!, 'draft')
  chats.createInstance('c')
  chats.openChatInInstance('c', undefined, { meetingId: 'm' })
  chats.openChatInInstance('c', undefined, { meetingId: 'n' })
  expect(openChatIds()).toEqual(['draft', 'c'])
  // The array must match in length too, so neither the draft "new-note-1" nor the second meeting
  // "n" may have an entry. A chat without a title of its own is listed as "Previous chat".
  expect(Object.entries(useMeetingChatIndexStore.getState().meetings)).toMatchObject([['m', { threads: [{ title: 'Previous chat' }] }]])
})

it('follows a reply out of sight through an approval until it is read', () => {
  const id = chats.createInstance('c')!
  // The second chat becomes active, which puts "c" out of sight; otherwise its reply could not
  // become unread.
  chats.createInstance()
  // The steps build on each other, so their order matters. A pending approval outranks streaming,
  // and "ready" alone does not end the reply: only the notice of completion with `isActive` false
  // makes it unread.
  const steps: [() => void, string][] = [
    [() => chats.syncHookStatus(id, 'submitted'), 'streaming'],
    [() => chats.syncApprovalsPending(id, true), 'action_needed'],
    [() => chats.notifyStreamComplete(id, { chatId: 'c', isActive: true }), 'action_needed'],
    [() => chats.syncHookStatus(id, 'streaming'), 'action_needed'],
    [() => chats.syncApprovalsPending(id, false), 'streaming'],
    [() => chats.syncHookStatus(id, 'ready'), 'streaming'],
    [() => chats.notifyStreamComplete(id, { chatId: 'c', isActive: false }), 'unread']
  ]
  // Each step runs just before its badge is read, so the list records the state after every step.
  expect(steps.map(([step]) => (step(), badge('c')))).toEqual(steps.map(([, expected]) => expected))
  expect(markRead).not.toHaveBeenCalled()
  chats.switchToInstance(id)
  expect(badge('c')).toBe('read')
  expect(markRead.mock.calls).toEqual([[{ path: { chat_id: 'c' }, body: { status: 'read' } }]])
})

it('stops calling an idle chat running, and tells the backend nothing of a quick one', () => {
  // A badge that says streaming before any instance exists, so no reply of this instance has set
  // it.
  useChatInstanceStore.setState({ chatNotifyStatus: { q: 'streaming' } })
  const id = chats.createInstance('q', { agent: 'fastMeetingQAChat' })!
  chats.syncHookStatus(id, 'ready')
  // One report of "ready" is not enough to clear the badge; the second one does.
  expect(badge('q')).toBe('streaming')
  chats.syncHookStatus(id, 'ready')
  expect(badge('q')).toBe('read')
  expect(markRead).not.toHaveBeenCalled()
})

it('leaves the next user no chat, canvas or question', () => {
  const instanceId = chats.createInstance('c')!
  useChatCanvasStore.getState().openInlineCanvas({ instanceId, chatId: 'c', title: 'Offer', content: 'Private' })
  useAskKiroaPanelStore.getState().queuePrompt('Private?', 'c')
  // One call has to reach three stores: the instances with their badges, the canvas, and the
  // question queued in the panel.
  clearFastMeetingQAChatState()
  expect([openChatIds(), badge('c'), useChatCanvasStore.getState().mode, useAskKiroaPanelStore.getState().queuedPrompt]).toEqual([
    [],
    undefined,
    null,
    null
  ])
})
