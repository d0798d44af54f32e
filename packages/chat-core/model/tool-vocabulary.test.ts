/*
 * Checks which label a set of applied integrity operations gets: the phrase of a single known one,
 * a count, or the general words.
 */
import { expect, test } from 'vitest'
import { formatIntegrityActionsSummary } from './tool-vocabulary.ts'

// Repeats and unknown entries do not spoil a single known operation. "toString" is inherited by
// plain objects, so it passes for known unless only own keys count.
test.each([
  [['MERGE_CONTACTS', 'MERGE_CONTACTS', undefined], 'Applied contact merge'],
  [['MERGE_CONTACTS', 'ARCHIVE_CONTACT'], 'Applied 2 integrity actions'],
  [['toString'], 'Applied integrity action']
])('the operations %j read "%s"', (operations, label) => {
  expect(formatIntegrityActionsSummary('Applied', { items: operations.map((operation) => ({ action: { operation } })) })).toBe(label)
})
