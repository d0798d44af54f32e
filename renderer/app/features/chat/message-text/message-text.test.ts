/*
 * Checks the helpers that turn a tool's paths, skill ids, errors and report edits into text or
 * links. Most cases are lists mapped through one helper and compared as a whole.
 */
import { expect, test } from 'vitest'
import { normalizeOutputPath, splitFilePath } from './output-path.ts'
import { buildEditReportUrl, getEditKind } from './report-tools.ts'
import { extractErrorText, getReadSkillsLabel, parseResult, truncate } from './tool-text.ts'

// "output" is dropped only as a whole segment, so "outputs/x" keeps its name.
test.each([
  ['/zazovov/output/reports/q1.csv', '/reports/q1.csv'],
  ['output', '/'],
  [' /output/a/b/ ', '/a/b'],
  ['outputs/x', '/outputs/x'],
  ['///', '/'],
  [' ', '/']
])('the output path "%s" is %s', (path, expected) => expect(normalizeOutputPath(path)).toBe(expected))

test('a path splits into its folder and its file', () => {
  expect(['/a.csv', 'a.csv', '/r/q.csv'].map(splitFilePath)).toEqual([
    { dir: '/', file: 'a.csv' },
    { dir: '/', file: 'a.csv' },
    { dir: '/r', file: 'q.csv' }
  ])
})

test('skills are named, or counted when there are several', () => {
  // The "skill-" prefix is matched by case, so "Skill-MEDDIC x" keeps its first word.
  const lists = [[], ['skill-deal_review'], ['Skill-MEDDIC x'], ['a', 'b', 'c']]
  expect(lists.map(getReadSkillsLabel)).toEqual(['skill', 'Deal Review skill', 'Skill Meddic X skill', '3 skills'])
})

test('only a failed tool has an error text, whatever its error is', () => {
  expect(extractErrorText({ state: 'output-available', errorText: 'old' })).toBe('')
  expect(extractErrorText({ state: 'output-error', errorText: '', error: { code: 7 } })).toBe('{"code":7}')
  // JSON.stringify throws on a bigint, so this reaches the String fallback.
  expect(extractErrorText({ state: 'output-error', error: 7n })).toBe('7')
  // 400 is the default limit: that length passes whole, and 401 is cut.
  expect([400, 401].map((length) => truncate('x'.repeat(length)).at(-1))).toEqual(['x', '…'])
  expect(['{"a":1}', 'no', 3, null].map(parseResult)).toEqual([{ a: 1 }, undefined, undefined, undefined])
})

test('a report edit is told by its weightiest change, and only a real id makes a link', () => {
  // An empty description still counts as a change, and an empty query_config is truthy, so it
  // outranks the name.
  const inputs = [{ name: 'a', description: '' }, { name: 'a', query_config: {} }, { name: 'a' }, {}]
  expect(inputs.map(getEditKind)).toEqual(['description', 'preview', 'rename', 'preview'])
  const id = crypto.randomUUID().toUpperCase()
  expect([id, `${id}/..`].map(buildEditReportUrl)).toEqual([`/reporting/reports/${id}/view`, undefined])
})
