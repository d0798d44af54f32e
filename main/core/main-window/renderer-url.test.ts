/*
 * Runs a table of addresses through `resolveRendererUrlOverride` and compares the whole result:
 * nothing, the address, or a warning.
 */
import { expect, it } from 'vitest'
import { resolveRendererUrlOverride } from './renderer-url.ts'

// The packaged row repeats an address accepted above it, so the flag alone decides there.
// `localhost` has no scheme and does not parse; the last host only begins like a loopback name.
it.each([
  [undefined, false, {}],
  ['', false, {}],
  ['http://localhost:5173/', false, { url: 'http://localhost:5173/' }],
  ['http://[::1]:5173/', false, { url: 'http://[::1]:5173/' }],
  ['http://localhost:5173/', true, { warning: 'Ignoring renderer URL override in packaged build: http://localhost:5173/' }],
  ['localhost', false, { warning: 'Ignoring invalid renderer URL override: localhost' }],
  ['https://localhost/', false, { warning: 'Ignoring non-http renderer URL override: https://localhost/' }],
  ['http://localhost.example.com/', false, { warning: 'Ignoring non-loopback renderer URL override: http://localhost.example.com/' }]
])('%s, packaged %s', (candidate, isPackaged, expected) => {
  expect(resolveRendererUrlOverride(candidate, isPackaged)).toEqual(expected)
})
