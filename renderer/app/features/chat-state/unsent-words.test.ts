/*
 * Checks that unsent words survive a reload, a change of user and chats that come and go, without
 * turning up in a field where they don't belong. Many tests call the functions of unsent-words.ts
 * directly with plain field names; those about opening, moving and deleting chats go through the
 * chat instance store. A reload is played by loadUnsentWords, which reads back what the words
 * store has written to localStorage.
 */
import { beforeEach, expect, it } from 'vitest'
import { useChatInstanceStore } from './chat-instance-store.ts'
import { selectActiveInstance } from './chat-instances.ts'
import { clearFastMeetingQAChatState } from './clear-fast-meeting-qa-chat-state.ts'
import { setRecordedMeetingCheck } from './meeting-chat-agent.ts'
import {
  composerField,
  lastWrittenChat,
  loadUnsentWords,
  readWords,
  returnWords,
  sendWords,
  sendWordsAgain,
  wordsArrived,
  wordsAsked,
  wordsStored,
  writeWords
} from './unsent-words.ts'

const chats = useChatInstanceStore.getState()
/**
 * Reads the state anew at each call, since the selected chat, and with it the field, changes
 * within a test.
 */
const field = () => composerField(selectActiveInstance(useChatInstanceStore.getState())!)

beforeEach(() => {
  // Has to come before the load, or words left by the previous test would be read back.
  localStorage.clear()
  clearFastMeetingQAChatState()
  loadUnsentWords('acme:ann')
})

it('has what was written and what had not arrived there again for its user, and for nobody else', () => {
  writeWords('m1', 'Half a question')
  writeWords('m2', 'Is it there?')
  sendWords('m2')
  writeWords('m2', 'And then')
  writeWords('m3', 'This arrives')
  sendWords('m3')
  wordsArrived('m3', 'This arrives')
  const words = () => ['m1', 'm2', 'm3'].map(readWords)
  expect(words()).toEqual(['Half a question', 'And then', ''])

  clearFastMeetingQAChatState()
  // A request that fails only now.
  returnWords('m1', 'Is it there?')
  // No user is known between the reset and this load, so the late failure is stored for nobody and
  // Ann's m1 still reads 'Half a question' below.
  loadUnsentWords('acme:bob')
  expect(words()).toEqual(['', '', ''])
  writeWords('m1', 'Bob was here')
  clearFastMeetingQAChatState()
  loadUnsentWords('acme:ann')
  // The question of m2 was still under way, so it was stored in front of the draft, joined by a
  // line break.
  expect(words()).toEqual(['Half a question', 'Is it there?\nAnd then', ''])
})

it('takes a question whose asker is gone out of its field once the history has it, and nothing else', () => {
  const askAndGo = () => {
    // The argument is evaluated first: sendWords empties the field and gives the trimmed 'Go on',
    // which wordsAsked then records as following one earlier question in c1.
    wordsAsked('m', sendWords('m'), 'c1', 1)
    loadUnsentWords('acme:ann')
  }
  writeWords('m', 'Go on ')
  askAndGo()
  // One question came before, so slice(1) of this history is empty: its only 'Go on' is the older
  // one.
  wordsStored('m', 'c1', ['Go on'])
  expect(readWords('m')).toBe('Go on')
  // The same words in another chat of the meeting.
  wordsStored('m', 'c2', ['Go on', 'Go on'])
  expect(readWords('m')).toBe('Go on')
  writeWords('m', 'Go on\nAnd then?')
  // Now slice(1) holds 'Go on'; cutting its 5 characters and the line break leaves 'And then?'.
  wordsStored('m', 'c1', ['Go on', 'Go on'])
  expect(readWords('m')).toBe('And then?')

  // A draft of the same words.
  writeWords('m', 'Go on')
  wordsStored('m', 'c1', ['Go on', 'Go on'])
  expect(readWords('m')).toBe('Go on')
  askAndGo()
  writeWords('m', 'Go on with the prices')
  // The edit has already dropped the question, because the new text does not begin with 'Go on'
  // and a line break.
  wordsStored('m', 'c1', ['Go on', 'Go on'])
  expect(readWords('m')).toBe('Go on with the prices')
})

it('sends a refused question again without what has been begun behind it', () => {
  writeWords('m1', 'Who pays?')
  sendWords('m1')
  writeWords('m1', 'And wh')
  returnWords('m1', 'Who pays?')
  // The draft stood there when the question came back, so only the question is taken.
  expect([sendWordsAgain('m1'), readWords('m1')]).toEqual(['Who pays?', 'And wh'])
  returnWords('m1', 'Who pays?')
  writeWords('m1', 'Who will pay?\nAnd when?')
  expect([sendWordsAgain('m1'), readWords('m1')]).toEqual(['Who will pay?\nAnd when?', ''])
  // What is added to a question that came back alone belongs to it.
  returnWords('m1', 'Who pays?')
  writeWords('m1', 'Who pays?\nIn dollars?')
  expect([sendWordsAgain('m1'), readWords('m1')]).toEqual(['Who pays?\nIn dollars?', ''])
})

it('keeps half a question on its page when a recording begins or ends, and when a note gets its meeting', () => {
  chats.openMeetingChat('new-note-1')
  writeWords(field(), 'Half')
  chats.openGlobalChat()
  chats.meetingMade('new-note-1', 'm')
  for (const isRecorded of [true, false]) {
    setRecordedMeetingCheck(() => isRecorded)
    chats.openMeetingChat('m')
    expect(readWords(field())).toBe('Half')
  }
})

it('lets what is written follow its new chat, unless another new one is on screen', () => {
  const [first, second] = [chats.createInstance()!, chats.createInstance()!]
  writeWords(field(), 'For the second')
  chats.setInstanceChatId(first, 'c1')
  // Both new chats share one field, so the words must not leave with the first while the second is
  // on screen.
  expect([readWords(composerField({ chatId: 'c1' })), readWords(field())]).toEqual(['', 'For the second'])
  chats.openMeetingChat('m')
  chats.setInstanceChatId(second, 'c2')
  chats.openGlobalChat()
  expect(readWords(field())).toBe('For the second')
})

it('opens after a start in the chat in which its user was writing', () => {
  const restart = () => {
    clearFastMeetingQAChatState()
    loadUnsentWords('acme:ann')
    chats.openGlobalChat()
    return [selectActiveInstance(useChatInstanceStore.getState())?.chatId, readWords(field())]
  }
  chats.createInstance('c1')
  writeWords(field(), 'Half')
  chats.openMeetingChat('m')
  writeWords(field(), 'Of a meeting')
  // The meeting's field was written later, but it belongs to no chat of the global page, so c1
  // counts as the last.
  expect(restart()).toEqual(['c1', 'Half'])
  const openMeeting = () => {
    chats.openMeetingChat('m')
    return [selectActiveInstance(useChatInstanceStore.getState())?.chatId, readWords(field())]
  }
  expect(openMeeting()).toEqual([null, 'Of a meeting'])
  chats.createInstance()
  writeWords(field(), 'Newer')
  expect(restart()).toEqual([null, 'Newer'])
})

it('forgets a chat that its user deletes, with the question that is under way in it', () => {
  const deleted = composerField({ chatId: 'c1' })
  writeWords(composerField({ chatId: 'c2' }), 'Half a question')
  writeWords(deleted, 'Is it there?')
  wordsAsked(deleted, sendWords(deleted), 'c1', 0)
  chats.cleanupInstancesForChat('c1')
  loadUnsentWords('acme:ann')
  // Had the question been kept, the load would have put it back as the last written, and the
  // answer would be c1.
  expect([readWords(deleted), lastWrittenChat(null, () => true)]).toEqual(['', 'c2'])
})
