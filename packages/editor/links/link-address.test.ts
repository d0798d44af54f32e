/*
 * Checks which typed addresses become links, and which are refused as "#".
 */
import { expect, it } from 'vitest'
import { isSafeUri, sanitizeUrl, withDefaultScheme } from './link-address.ts'

// In "example.com:8080" the part before the colon counts as a scheme, and no such scheme is
// allowed.
it.each([
  ['example.com/a b', 'https://example.com/a%20b'],
  ['HTTP://Example.COM', 'http://example.com/'],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
  ['ada@example.com', 'mailto:ada@example.com'],
  ['javascript:alert(1)', '#'],
  ['data:text/html,x', '#'],
  ['ms-word:ofe', '#'],
  ['example.com:8080', '#'],
  ['http://', '#']
])('makes of the address %s: %s', (typed, stored) => {
  expect(sanitizeUrl(withDefaultScheme(typed), 'https://app.test/')).toBe(stored)
})

// "/a:b" passes because a scheme can't begin with a slash.
it('sees a scheme through invisible characters', () => {
  expect([' java\nscript:x', 'java\u00A0script:x', '/a:b', '', 'TEL:1'].map(isSafeUri)).toEqual([false, false, true, true, true])
})
