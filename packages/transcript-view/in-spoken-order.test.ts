/*
 * Checks the order on lines given as they were finished.
 */
import { expect, it } from 'vitest'
import { inSpokenOrder } from './in-spoken-order.ts'

const line = (text: string, timestampMs: number, streamId = 'first') => ({
  speaker: 'Bo',
  text,
  timestampMs,
  isFinal: true,
  window: { streamId, providerEpoch: 0, track: null, windowSequence: 1 }
})

it('puts a long sentence before what was thrown in, and a resumed recording after the earlier one', () => {
  const finished = [line('Yes.', 2000), line('I see.', 4000), line('As I said', 1000), line('Back again.', 0, 'second')]
  expect(inSpokenOrder(finished).map(({ text }) => text)).toEqual(['As I said', 'Yes.', 'I see.', 'Back again.'])
})
