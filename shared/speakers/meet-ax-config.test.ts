/*
 * Checks that `resolveMeetAxConfig` either keeps the built-in configuration or lays a valid
 * payload over it.
 */
import { expect, it } from 'vitest'
import { MEET_AX_DEFAULT_HOSTS, resolveMeetAxConfig } from './meet-ax-config.ts'
import { MEET_AX_BUILT_IN_SELECTORS } from './meet-tiles.ts'

// Null and payloads without a usable field give no reason. With several bad fields the schema's
// order decides which is named, so `speaking` comes before `hosts`.
it.each([
  [null, undefined],
  [{ unknown: 1, speaking: undefined }, undefined],
  [[], 'not-an-object'],
  ['text', 'not-an-object'],
  [{ hosts: [], speaking: 'a.b' }, 'invalid-speaking'],
  [{ galleryTileRoot: 'a'.repeat(65) }, 'invalid-galleryTileRoot'],
  [{ latchSelfByName: 'yes' }, 'invalid-latchSelfByName'],
  [{ speaking: 'fine', hosts: Array(21).fill('com.brave.Browser') }, 'invalid-hosts']
])('keeps what is built in for %j', (payload, invalidReason) => {
  const builtIn = { selectors: MEET_AX_BUILT_IN_SELECTORS, hosts: MEET_AX_DEFAULT_HOSTS, source: 'built-in', payload: null }
  // `toEqual` takes an undefined `invalidReason` for a missing one.
  expect(resolveMeetAxConfig(payload)).toEqual({ ...builtIn, invalidReason })
})

it('lays a good payload over it, and comes to the same from what it accepted', () => {
  const config = resolveMeetAxConfig({ speaking: 'lit', hosts: ['a.b', 'c', 'a.b'], other: 1 })
  const selectors = { ...MEET_AX_BUILT_IN_SELECTORS, speaking: 'lit' }
  expect(config).toEqual({ selectors, hosts: ['a.b', 'c'], source: 'remote', payload: { speaking: 'lit', hosts: ['a.b', 'c'] } })
  // The accepted payload holds no unknown keys or duplicate hosts, so resolving it again must
  // change nothing.
  expect(resolveMeetAxConfig(config.payload)).toEqual(config)
})
