/*
 * Checks which values count as a language preference, and that extra keys are left out of the
 * result.
 */
import { expect, it } from 'vitest'
import { normalizeLanguagePreference } from './language-preference.ts'

it.each([
  [{ mode: 'multilingual', extra: 1 }, { mode: 'multilingual' }],
  [
    { mode: 'single', code: 'pt-BR', extra: 1 },
    { mode: 'single', code: 'pt-BR' }
  ],
  [
    { mode: 'single', code: 'zh-Hant-TW' },
    { mode: 'single', code: 'zh-Hant-TW' }
  ]
])('reads the preference in %j', (value, preference) => {
  expect(normalizeLanguagePreference(value)).toEqual(preference)
})

// A `code` key beside "multilingual" is refused even when null. "abc-abcdefgh-abcd" fits the
// pattern but has 17 characters, one over the limit.
it.each([
  null,
  [],
  'multilingual',
  {},
  { mode: 'all' },
  { mode: 'multilingual', code: null },
  { mode: 'single' },
  { mode: 'single', code: 'EN' },
  { mode: 'single', code: 'ab-cd-ef-gh' },
  { mode: 'single', code: 'abc-abcdefgh-abcd' },
  { mode: 'single', code: 'de\n' }
])('finds none in %j', (value) => {
  expect(normalizeLanguagePreference(value)).toBeUndefined()
})
