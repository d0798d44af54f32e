/*
 * Checks the limit on table grids with tables given as bare spans, on both sides of the limit.
 */
import { expect, it } from 'vitest'
import { isOversizedTable, type CellSpans } from './note-bounds.ts'

const rows = (count: number, cells: number, spans: CellSpans = [1, 1]) =>
  Array.from({ length: count }, () => Array.from({ length: cells }, () => spans))

// In the case of rows pushed aside, 100 cells all reach the last row, making it 100 wide: 100 ×
// 100 places exceed 2 × 100 + 4000.
it.each([
  ['a long price list', rows(1000, 12), false],
  ['a form whose lines are all merged', rows(300, 1, [12, 1]), false],
  ['one cell over a thousand columns', rows(1, 1, [1000, 1]), false],
  ['a hundred rows of that', rows(100, 1, [1000, 1]), true],
  ['rows that push one another aside', rows(100, 1, [1, 1000]), true],
  ['a thousand cells above rows of one', [...rows(1, 1000), ...rows(1000, 1)], true],
  ['a span of three million', rows(1, 1, [3_000_000, 1]), true],
  ['a span that is no number', rows(1, 1, ['2', 1]), true]
])('judges %s', (_, table, isOversized) => expect(isOversizedTable(table)).toBe(isOversized))
