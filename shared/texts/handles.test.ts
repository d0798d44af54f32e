/*
 * Checks by tables of examples how a handle is cut out of a chat id, brought to one spelling and
 * compared with another.
 */
import { expect, it } from 'vitest'
import { handleFromChatId, isSamePerson, normalizeImportHandle } from './handles.ts'

// The handle starts after the last `;-;`, so an id that holds the separator twice still yields the
// bare address.
it.each([
  ['iMessage;-;+14155550101', '+14155550101'],
  ['any;-;a;-; Ann@Example.com ', 'Ann@Example.com'],
  ['iMessage;+;chat123', null],
  ['SMS;-;  ', null]
])('reads the handle of the chat %j', (chatId, handle) => {
  expect(handleFromChatId(chatId)).toBe(handle)
})

it('lowercases addresses and leaves the spelling of numbers alone', () => {
  expect([' Ann@Example.com ', ' +1 (415) 555-0101 '].map(normalizeImportHandle)).toEqual(['ann@example.com', '+1 (415) 555-0101'])
})

// `5550101` ends the longer number but has under ten digits; `07700900123` has eleven, yet its
// leading 0 meets a 4.
it.each([
  ['Ann@Example.com', ' ann@example.com', true],
  ['4155550101', '+1 (415) 555-0101', true],
  ['+447700900123', '7700900123', true],
  ['555-01', '55501', true],
  ['+447700900123', '07700900123', false],
  ['5550101', '4155550101', false],
  ['4155550101@example.com', '4155550101', false],
  ['bank', 'shop', false]
])('compares %j with %j', (a, b, isSame) => {
  expect([isSamePerson(a, b), isSamePerson(b, a)]).toEqual([isSame, isSame])
})
