/*
 * Checks that the times given with the meeting media audio stay true to when the sound was heard,
 * by working out from them when the recording began, before and after the other side speaks.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { setSystemAudioEnabled } from '../../core/permissions/permission-flags.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { subscribeMeetingMediaAudio } from '../meeting-media-audio.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

/** Enough that one of them comes in time on a busy machine. */
const PACKETS = 20

let sound: VirtualSound
provideSound((started) => (sound = started))

it('dates the sound of a video by when it was heard, also once the other side has spoken and echoes are taken out', async () => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'dated-sound-')))
  setSystemAudioEnabled(true)
  let frames = 0
  /** When the recording began, by each packet. */
  const beginnings: number[] = []
  const leave = subscribeMeetingMediaAudio(({ pcm16, channels, arrivalMonotonicNs }) => {
    frames += pcm16.length / 2 / channels
    // The count includes this packet, so its whole length is taken off. If it is dated 5,000 ms
    // and 2 s have been counted, the recording began at 3,000 ms.
    beginnings.push(Number(arrivalMonotonicNs) / 1e6 - (frames / SAMPLE_RATE) * 1000)
  })
  const engine = new AudioCaptureEngine(() => 'legacy-granted')
  engine.start('mic-and-speaker')
  onTestFinished(() => {
    engine.stop()
    leave()
  })
  const beginning = async () => {
    beginnings.length = 0
    await eventually(() => expect(beginnings.length).toBeGreaterThan(PACKETS))
    // A busy machine can only make a packet late, which moves the beginning later, so the smallest
    // value is the nearest to the truth.
    return Math.min(...beginnings)
  }
  const inSilence = await beginning()
  await sound.say('This is the other side.', 'speakers')
  expect(Math.abs((await beginning()) - inSilence)).toBeLessThan(60)
})
