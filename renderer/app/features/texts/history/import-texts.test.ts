/*
 * Pins the wording of the import texts, and with it the order in which the cases are tried.
 */
import { expect, it } from 'vitest'
import { NOTHING_IMPORTED } from '#shared/texts/history-import.ts'
import { verdict } from '../testing/text-records.ts'
import {
  describeExcludedListPause,
  describeImportButton,
  describeImportStartError,
  getImportDisabledReason,
  summarizeImport
} from './import-texts.ts'

// A verdict still missing goes before a refusal, so a stale policy next to undefined reads as
// checking. A chat that is not synced yet can be imported like an eligible one. The exact reason
// is given only for a single selected chat; among several, the refused ones are counted.
it('says why a selection cannot be imported', () => {
  const available = { available: true }
  expect(getImportDisabledReason(undefined, [])).toBe('Checking the iMessage connection…')
  expect(getImportDisabledReason({ available: false }, [])).toBe('Connect iMessage in Permissions to import.')
  expect(getImportDisabledReason(available, [verdict('policy_stale'), undefined])).toBe('Checking eligibility…')
  expect(getImportDisabledReason(available, [verdict('not_synced'), verdict('eligible')])).toBe('')
  expect(getImportDisabledReason(available, [verdict('policy_stale')])).toContain('Sync settings changed somewhere else')
  expect(getImportDisabledReason(available, [verdict('eligible'), verdict('no-handle')])).toBe(
    '1 selected conversation isn’t eligible. Clear it to import the rest.'
  )
})

it.each([
  [1, 0, 'Import 1 conversation'],
  [3, 1, 'Import 2, update 1'],
  [3, 3, 'Update 3 conversations']
])('labels %i conversations, %i of them imported before, "%s"', (total, before, label) => {
  expect(describeImportButton(total, before)).toBe(label)
})

// The first error has no message and is recognized by its name alone. The third matches through
// the word offline in its reason, and undefined matches nothing and gets the general text.
it.each([
  [new DOMException('', 'TimeoutError'), 'took too long'],
  [new Error('A history-import session is already in progress for this process'), 'still running'],
  [new Error('History import is not available (connection-offline)'), 'Couldn’t reach Kiroa'],
  [undefined, 'The import didn’t start.']
])('explains the failure %s', (failure, words) => {
  expect(describeImportStartError(failure)).toContain(words)
})

// The cases override totals in which nothing was imported. One rejected message is enough to
// change the headline from no new messages to nothing new, and to add the detail.
it.each([
  [{}, 'No new messages to import'],
  [{ rejected: 1 }, 'Nothing new was imported'],
  [{ accepted: 2, conversations: 1 }, 'Imported 2 messages from 1 conversation'],
  [{ canceled: true }, 'Import canceled · Nothing new was imported'],
  [{ canceled: true, accepted: 2, conversations: 1 }, 'Import canceled · Imported 2 messages from 1 conversation']
])('sums up the run %o as "%s"', (run, headline) => {
  const detail = '1 message couldn’t be imported, usually because it was already in Kiroa or is outside your sync settings.'
  expect(summarizeImport({ ...NOTHING_IMPORTED, ...run })).toEqual({ headline, detail: 'rejected' in run ? detail : null })
})

// Without lists the sentence ends after “checked”. With three, commas join all but the last, which
// follows “and”, and a list without a name is described instead.
it('names the lists that hold imports up', () => {
  expect(describeExcludedListPause([])).toMatch(/be checked\.$/)
  expect(describeExcludedListPause([{ name: 'A' }, { name: 'B' }, { name: undefined }])).toMatch(
    /checked: “A”, “B” and a list that no longer exists\.$/
  )
})
