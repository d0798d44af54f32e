/*
 * Checks with small numbered samples which sound of the computer is placed beside each microphone
 * chunk. The first chunk, early and missing sound, the size limit and the end of a recording are
 * each tried on a fresh Interleaver.
 */
import { describe, expect, it } from 'vitest'
import { samplesOf } from '../../core/sound/pcm16.ts'
import { pcm } from '../test-support/tone.ts'
import { Interleaver } from './interleaver.ts'

const sound = (milliseconds: number, sample = 7) => pcm(...Array<number>(milliseconds * 16).fill(sample))
/**
 * Index 0 is the microphone and 1 the computer, as the two alternate sample by sample.
 */
const channel = (chunk: Buffer, index: 0 | 1) => [...samplesOf(chunk)].filter((_, i) => i % 2 === index)

describe('Interleaver', () => {
  it('gives each chunk of the microphone as much of the other sound, and silence where that is missing', () => {
    const interleaver = new Interleaver()
    expect([...samplesOf(interleaver.interleave(pcm(1, 2)))]).toEqual([1, 0, 2, 0])
    interleaver.addSystemAudio(pcm(-1, -2, -3))
    expect([...samplesOf(interleaver.interleave(pcm(3, 4)))]).toEqual([3, -1, 4, -2])
    interleaver.addSystemAudio(pcm(-4))
    // The -3 was left over from the last chunk and goes first; after -4 nothing waits, so the 7
    // gets silence.
    expect([...samplesOf(interleaver.interleave(pcm(5, 6, 7)))]).toEqual([5, -3, 6, -4, 7, 0])
  })

  it('drops what was played before the microphone was open', () => {
    const interleaver = new Interleaver()
    interleaver.addSystemAudio(pcm(-1, -2, -3, -4))
    // Four samples wait for a chunk of two, so the two oldest are dropped.
    expect([...samplesOf(interleaver.interleave(pcm(1, 2)))]).toEqual([1, -3, 2, -4])
    expect(interleaver.backlogMs).toBe(0)
  })

  it('keeps what comes early, up to the newest 16 s', () => {
    const interleaver = new Interleaver()
    // Makes the recording begin, or the sound added next would be cut down to the length of the
    // first chunk.
    interleaver.interleave(sound(40))
    interleaver.addSystemAudio(sound(1040))
    interleaver.interleave(sound(40))
    expect(interleaver.backlogMs).toBe(1000)

    for (let second = 0; second < 20; second++) interleaver.addSystemAudio(sound(1000, second))
    // The limit of 512 KiB is 262,144 samples, at 16 per millisecond 16,384 ms.
    expect(interleaver.backlogMs).toBe(16_384)
    const chunk = interleaver.interleave(sound(1000))
    // The newest 16.384 s are the seconds 4 to 19 and the last 384 ms of second 3, so the next
    // 1000 ms hold both.
    expect(new Set(channel(chunk, 1))).toEqual(new Set([3, 4]))
  })

  it('gives at the end what was played last, and nothing when the microphone was never heard', () => {
    const interleaver = new Interleaver()
    interleaver.addSystemAudio(pcm(-1))
    // Besides giving nothing, this call drops the -1, which is why it doesn't turn up later.
    expect(interleaver.end()).toHaveLength(0)
    interleaver.interleave(pcm(1))
    interleaver.addSystemAudio(pcm(-2, -3))
    expect([...samplesOf(interleaver.end())]).toEqual([0, -2, 0, -3])
  })
})
