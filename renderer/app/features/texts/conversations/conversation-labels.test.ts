/*
 * Pins down how handles are written, how a conversation gets its label, and what a search finds.
 * The tables hold the edge cases, one per row.
 */
import { expect, it } from 'vitest'
import { chat } from '../testing/text-records.ts'
import { conversationHandleDetail, formatHandle, friendlyConversationLabel, matchesConversationSearch } from './conversation-labels.ts'

// The third number has ten digits, so its leading 1 belongs to the area code. Five digits, or
// eleven that begin with 2, stay as typed, and so does an email that contains ten digits.
it.each([
  ['+1 415 555 0100', '+1 (415) 555-0100'],
  ['415.555.0100', '(415) 555-0100'],
  ['1155550100', '(115) 555-0100'],
  ['12345', '12345'],
  ['+2 415 555 0100', '+2 415 555 0100'],
  ['4155550100@acme.test', '4155550100@acme.test']
])('writes %s as %s', (handle, written) => {
  expect(formatHandle(handle)).toBe(written)
})

it('names a conversation by the best that is known, and says its handle once', () => {
  // The blank name must count as none, and the handle has to come from the chat id.
  const unnamed = chat('+14155550100', { participantHandle: null, displayName: ' ' })
  expect(friendlyConversationLabel({ ...unnamed, displayName: 'Annie' }, ' Ann ')).toBe('Ann')
  expect(friendlyConversationLabel(unnamed, '')).toBe('+1 (415) 555-0100')
  expect(friendlyConversationLabel({ ...unnamed, chatId: 'chat7' })).toBe('Unknown conversation')
  expect(conversationHandleDetail(unnamed, 'Ann')).toBe('+1 (415) 555-0100')
  expect(conversationHandleDetail(unnamed, '+1 (415) 555-0100')).toBeNull()
})

// "4-1" has too few digits, the x makes its query a text, and an email's digits aren't compared
// without their punctuation.
it.each([
  ['  ', '+14155550100', true],
  [' LEE', '+14155550100', true],
  ['(415) 555-01', '+14155550100', true],
  ['4-1', '+14155550100', false],
  ['x415555', '+14155550100', false],
  ['415-555', '415555@acme.test', false]
])('searching %j finds Ann Lee at %s: %s', (query, handle, isFound) => {
  expect(matchesConversationSearch(chat(handle), query, 'Ann Lee')).toBe(isFound)
})
