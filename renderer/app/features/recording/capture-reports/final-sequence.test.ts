/*
 * Checks the numbering through session storage, where a second sequence stands for the page after
 * a reload.
 */
import { expect, it } from 'vitest'
import { createFinalSequence } from './final-sequence.ts'

it('numbers each segment of a session once, goes on after a reload, and keeps two sessions', () => {
  const sequence = createFinalSequence()
  const numbers = ['a/1', 'b/1', 'c/1', 'c/2', 'c/1'].map((segmentId) => sequence.seqFor({ sessionId: segmentId[0]!, segmentId }))
  // The repeated c/1 keeps its 1. Session a then reads 0, because only the last two sessions are
  // kept.
  expect(numbers).toEqual([1, 1, 1, 2, 1])
  expect(['a', 'b', 'c'].map((sessionId) => sequence.lastSeq(sessionId))).toEqual([0, 1, 2])
  sequence.flush()

  const reloaded = createFinalSequence()
  expect(['c/3', 'c/2'].map((segmentId) => reloaded.seqFor({ sessionId: 'c', segmentId }))).toEqual([3, 2])
})

it.each([0, 1.5, '2'])('takes a stored record with the number %j for none', (seq) => {
  // One bad number discards the whole record, including the valid 4.
  sessionStorage.setItem('kiroa.recording.finalSequence', JSON.stringify({ sessionId: 's', bySegment: { a: 4, b: seq } }))
  expect(createFinalSequence().lastSeq('s')).toBe(0)
})
