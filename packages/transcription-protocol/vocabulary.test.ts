import { expect, it } from 'vitest'
import { boundVocabulary } from './vocabulary.ts'

it('trims the terms, drops the blank ones and keeps what the gateway takes', () => {
  // Duplicates stay, and 70 characters are cut to 64.
  expect(boundVocabulary(['  ', '', '\u00a0Kiroa AI\n', 'Kiroa AI', 'x'.repeat(70)])).toEqual(['Kiroa AI', 'Kiroa AI', 'x'.repeat(64)])
  // Blanks go before the count is cut, so the leading one costs no place.
  expect(boundVocabulary(['', ...Array.from({ length: 150 }, (_, index) => `term ${index}`)])).toEqual(
    Array.from({ length: 100 }, (_, index) => `term ${index}`)
  )
})
