/*
 * Checks which hosts are accepted as a gateway, with which scheme, and how the address of a stream
 * is built.
 */
import { expect, it } from 'vitest'
import { buildGatewayUrl, gatewayUrlForHost } from './gateway-address.ts'

// The columns are the host, the result in development and the result in a release. Other machines
// get wss in both, while loopback hosts get ws in development only.
it.each([
  [' Realtime.Kiroa.test:8443 ', 'wss://realtime.kiroa.test:8443', 'wss://realtime.kiroa.test:8443'],
  ['localhost:4810', 'ws://localhost:4810', undefined],
  ['127.0.0.1', 'ws://127.0.0.1', undefined],
  ['[::1]:9', 'ws://[::1]:9', undefined],
  ['', undefined, undefined],
  ['   ', undefined, undefined],
  ['host/path', undefined, undefined],
  ['host?query=1', undefined, undefined],
  ['ann:secret@host', undefined, undefined],
  ['two words', undefined, undefined]
])('makes of the host "%s" %s, and %s in a release', (host, development, release) => {
  expect(gatewayUrlForHost({ host, releaseBuild: false })).toBe(development)
  expect(gatewayUrlForHost({ host, releaseBuild: true })).toBe(release)
})

// The trailing slash is dropped, and the plus sign must be escaped because a query would read it
// as a space.
it('carries stream and session so that both arrive unchanged', () => {
  expect(buildGatewayUrl({ gatewayUrl: 'wss://host/', streamId: 'str-1', sealedSession: 'a+b/c=' })).toBe(
    'wss://host/parties/transcription/str-1?session=a%2Bb%2Fc%3D'
  )
})
