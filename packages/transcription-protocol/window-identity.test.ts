/*
 * Pins the exact key strings for windows and the order between windows.
 */
import { expect, it } from 'vitest'
import type { TranscriptWindowIdentity } from './transcript-segment.ts'
import { compareWindowProgress, epochScopeKeyOf, laneKeyOf, sameLaneScope, windowKeyOf } from './window-identity.ts'

const window: TranscriptWindowIdentity = { streamId: 'str-1', providerEpoch: 2, track: 0, windowSequence: 7 }

// The epoch scope key leaves out the provider epoch, so it stays the same across reconnects. A
// null track is written as "mono".
it('names lanes, windows and epoch scopes', () => {
  expect([laneKeyOf(window), windowKeyOf(window), epochScopeKeyOf(window)]).toEqual(['str-1|2|0', 'str-1|2|0|7', 'str-1|0'])
  expect([laneKeyOf, windowKeyOf, epochScopeKeyOf].map((keyOf) => keyOf({ ...window, track: null }))).toEqual([
    'str-1|2|mono',
    'str-1|2|mono|7',
    'str-1|mono'
  ])
})

// Window 7 of epoch 2 comes after window 40 of epoch 1: the sequence number decides only within
// one epoch. The lane scope likewise ignores the epoch but not the track.
it('orders the windows of a track by provider epoch first', () => {
  const earlier = { ...window, providerEpoch: 1, windowSequence: 40 }
  expect(sameLaneScope(window, earlier)).toBe(true)
  expect(sameLaneScope(window, { ...window, track: 1 })).toBe(false)
  expect(compareWindowProgress(window, earlier)).toBeGreaterThan(0)
  expect(compareWindowProgress(window, { ...window, windowSequence: 8 })).toBeLessThan(0)
  expect(compareWindowProgress(window, { ...window })).toBe(0)
})
