/*
 * Checks that texts come from the call's own English, filled with values unescaped, and that the
 * count picks the plural form.
 */
import { describe, expect, it } from 'vitest'
import { translate, translatePlural } from './translate.ts'

describe('texts by key', () => {
  it('gives the English text of the call, with its blanks filled as they are', () => {
    expect(translate('pkg-ui:spinner.loading', 'Loading')).toBe('Loading')
    // The value holds characters that HTML escaping would change, and the colon and dot that
    // i18next reads as separators in keys.
    expect(translate('pkg-ui:multiInput.remove', 'Remove {{item}}', { item: 'R&D <b>: a.b' })).toBe('Remove R&D <b>: a.b')
    expect(translate('shared:empty', '')).toBe('')
  })

  it('chooses the form by the count', () => {
    // In English only 1 takes the form `one`, so 0 reads "0 files".
    const forms = { one: '{{count}} file, {{size}} MB', other: '{{count}} files, {{size}} MB' }
    expect([0, 1, 2].map((count) => translatePlural('pkg-editor:maxFiles', count, forms, { size: 1.5 }))).toEqual([
      '0 files, 1.5 MB',
      '1 file, 1.5 MB',
      '2 files, 1.5 MB'
    ])
  })
})
