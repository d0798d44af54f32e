/*
 * Follows half-written questions as the user moves between chats of a meeting. Words can lie in
 * the field of a chat, in that of the meeting's page, or in the one set aside for the next new
 * chat, and the tests check which of them holds what after each step. They share the real stores,
 * so the order of the steps matters.
 */
import { expect, it, vi } from 'vitest'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { clearFastMeetingQAChatState } from '../../chat-state/clear-fast-meeting-qa-chat-state.ts'
import { setRecordedMeetingCheck } from '../../chat-state/meeting-chat-agent.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { asideField, composerField, loadUnsentWords, readWords, writeWords } from '../../chat-state/unsent-words.ts'
import { rememberConversation } from '../quick-questions/remember-conversation.ts'
import { openListedChat, startNewChat } from './open-chat.ts'

/**
 * Used for its actions only; shown() reads the state anew, as this snapshot does not change.
 */
const chats = useChatInstanceStore.getState()
const shown = () => selectActiveInstance(useChatInstanceStore.getState())!
const field = () => composerField(shown())

it('has half a question in its own chat of a meeting, and lets it follow the page only when a recording changes the chat', () => {
  // Goes away to the global chat and back, so that the meeting's chat is truly opened again.
  const open = (isRecorded: boolean) => {
    setRecordedMeetingCheck(() => isRecorded)
    chats.openGlobalChat()
    chats.openMeetingChat('m')
    return readWords(field())
  }
  let now = 0
  // Each reading of the clock is later than the last, so no two steps share a time.
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  useMeetingChatIndexStore.getState().initializeIdentity('acme:ann')
  open(false)
  chats.setInstanceChatId(shown().instanceId, 'c1')
  writeWords(field(), 'For the first')
  startNewChat({ kind: 'meeting', meetingId: 'm' })
  expect(readWords(field())).toBe('')
  writeWords(field(), 'For the new one')
  expect(open(false)).toBe('For the new one')
  startNewChat({ kind: 'meeting', meetingId: 'm' })
  // The second new chat starts empty, and the words of the first have moved to the meeting's aside
  // field.
  expect([readWords(field()), readWords(asideField('m'))]).toEqual(['', 'For the new one'])
  openListedChat('c1', null, 'm')
  // The array is evaluated in order: the field is read before open(true) changes what is shown.
  expect([readWords(field()), open(true)]).toEqual(['For the first', 'For the first'])

  chats.setInstanceChatId(shown().instanceId, 'q')
  expect(open(false)).toBe('For the first')
  openListedChat('q', null, 'm')
  writeWords(field(), 'For the quick one')
  open(false)
  expect([readWords(field()), readWords(composerField({ chatId: 'q' }))]).toEqual(['For the first', 'For the quick one'])
})

it('has what was written to a new quick chat on its page after a restart, and in the chat once something was asked there', () => {
  loadUnsentWords('acme:ann')
  setRecordedMeetingCheck(() => true)
  startNewChat({ kind: 'meeting', meetingId: 'n' })
  writeWords(field(), 'Half')
  // Stands for a restart: the quick chats are forgotten, then the unsent words are read back from
  // storage.
  clearFastMeetingQAChatState()
  loadUnsentWords('acme:ann')
  chats.openMeetingChat('n')
  expect(readWords(field())).toBe('Half')
  startNewChat({ kind: 'meeting', meetingId: 'n' })
  writeWords(field(), 'And then')
  const { instanceId, chatId } = shown()
  useMeetingChatIndexStore.getState().initializeIdentity('acme:ann')
  rememberConversation(instanceId, chatId!, 'Call')
  // Once remembered, the chat has its own words, the page's field is empty, and what was set aside
  // stays.
  expect([readWords(field()), readWords('n'), readWords(asideField('n'))]).toEqual(['And then', '', 'Half'])
})
