/*
 * Checks that a Latin letter or sign counts as written, wherever its key lies, and that only other
 * scripts fall back on the key's place: `ת` on the comma key gives a comma.
 */
import { expect, it } from 'vitest'
import { shortcutKey } from './shortcut-key.ts'

it.each([
  ['English', 'k', 'KeyK', 'K'],
  ['Russian', 'л', 'KeyK', 'K'],
  ['Hebrew', 'ת', 'Comma', ','],
  ['Arabic', 'ز', 'Period', '.'],
  ['Greek', ',', 'Comma', ','],
  ['French, where it writes another letter', 'a', 'KeyQ', 'A'],
  ['French, where it writes another sign', ';', 'Comma', ';'],
  ['Dvorak', 'w', 'Comma', 'W'],
  ['any', 'Escape', 'Escape', 'Escape']
])('takes a key of a keyboard that is %s for what its user means: %s', (_, key, code, meant) => {
  expect(shortcutKey({ key, code })).toBe(meant)
})
