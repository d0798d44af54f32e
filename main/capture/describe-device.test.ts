/*
 * Checks the short texts and the diagnostics made from sound devices.
 */
import { expect, it } from 'vitest'
import { describeAudioRoute, deviceDiagnostics, osStatusFourCC } from './describe-device.ts'

/**
 * Packs four characters into one number, the first one highest: "bltn" becomes 0x626c746e.
 */
const code = (characters: string): number => Buffer.from(characters).readUInt32BE()
/**
 * Leaves out `runningSomewhere`, which gives "/running?" for not known.
 */
const builtIn = { deviceId: 73, transportType: code('bltn'), nominalSampleRate: 48_000, alive: true }
/**
 * The code is padded with a space, which the texts trim.
 */
const usb = { deviceId: 5, transportType: code('usb '), nominalSampleRate: 44_100, alive: false, runningSomewhere: true }

it('describes the default devices in a few characters', () => {
  expect(describeAudioRoute({ output: builtIn, input: usb })).toBe('out=#73/bltn@48000/running? in=#5/usb@44100/dead/running')
  // The number 7 holds unprintable characters, so it is shown as a number.
  expect(describeAudioRoute({ output: { ...builtIn, transportType: 7, runningSomewhere: false } })).toBe('out=#73/7@48000/idle in=none')
  expect(describeAudioRoute(undefined)).toBe('unavailable')
  expect(deviceDiagnostics(usb)).toEqual({ deviceId: 5, transport: 'usb', sampleRateHz: 44_100, alive: false, running: true })
})

it('reads a code as four characters only where it is that', () => {
  expect([code('!dev'), -10_875, 0, undefined].map(osStatusFourCC)).toEqual(['!dev', undefined, undefined, undefined])
})
