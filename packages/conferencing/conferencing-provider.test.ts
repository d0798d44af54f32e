/*
 * Pins which service wins when text and link disagree or are incomplete.
 */
import { expect, it } from 'vitest'
import { resolveConferencingProvider } from './conferencing-provider.ts'

// Zoom is tested before Teams, and Slack's text before the Teams link. `notzoom.us` lacks the dot
// of a subdomain, and a link without a scheme does not parse.
it.each([
  ['gmeet', ' Google Hangouts ', undefined],
  ['gmeet', 'meet', undefined],
  ['gmeet', null, 'https://meet.google.com/abc-defg-hij'],
  ['zoom', 'Zoom or Microsoft Teams', undefined],
  ['zoom', '', 'https://acme.zoom.us/j/1'],
  ['slack', 'Slack huddle', 'https://teams.microsoft.com/l/1'],
  ['teams', 'Microsoft', undefined],
  ['teams', undefined, 'https://teams.live.com/meet/1'],
  ['generic', 'meeting', undefined],
  ['generic', undefined, 'https://notzoom.us/j/1'],
  ['generic', undefined, 'acme.zoom.us/j/1'],
  ['generic', undefined, undefined]
])('recognises %s by %j and %j', (provider, platform, url) => {
  expect(resolveConferencingProvider(platform, url).provider).toBe(provider)
  // A provider's own name, given as platform, resolves to itself.
  expect(resolveConferencingProvider(provider).provider).toBe(provider)
})
