/*
 * Pins down how a finished tool call is shown: a lone error string means failure, while an error
 * beside other fields, or a null one, counts as output.
 */
import { expect, it } from 'vitest'
import { contentParts } from './content-parts.ts'

it.each([
  [{ error: 'Locked' }, { state: 'output-error', errorText: 'Locked' }],
  [{ error: 'One of three is locked', updated: 2 }, { state: 'output-available' }],
  [{ error: null }, { state: 'output-available' }]
])('tells from the stored result %j whether a call failed', (result, part) => {
  const call = { type: 'TOOL_CALL', tool_id: 't', tool_name: 'edit_report', args: {}, result }
  expect(contentParts([call], { isLatestReply: false })).toMatchObject([part])
})
