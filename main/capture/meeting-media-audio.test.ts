/*
 * Checks that published chunks reach each listener as separate copies, that leaving ends delivery,
 * and that the size limit is inclusive.
 */
import { expect, it, vi } from 'vitest'
import { publishMeetingMediaAudio, subscribeMeetingMediaAudio, type MeetingMediaAudioPacket } from './meeting-media-audio.ts'

it('gives each listener a copy of its own until it leaves, whatever another one does', () => {
  const packets: MeetingMediaAudioPacket[] = []
  // The failing listener stands between the other two, so the second packet shows that delivery
  // goes on after an error.
  const leave = [
    subscribeMeetingMediaAudio((packet) => packets.push(packet)),
    subscribeMeetingMediaAudio(() => {
      throw new Error('The disk is full')
    }),
    subscribeMeetingMediaAudio((packet) => packets.push(packet))
  ]
  const chunk = Buffer.from([1, 2, 3, 4])
  publishMeetingMediaAudio(chunk, 2, 7)
  expect(packets).toHaveLength(2)
  const [first, second] = packets
  expect(first).toEqual({ pcm16: chunk, channels: 2, sampleRate: 16_000, arrivalMonotonicNs: expect.stringMatching(/^\d+$/), epoch: 7 })
  expect(second).toEqual(first)
  // Wiping the first copy must change neither the second one nor the publisher's chunk.
  first!.pcm16.fill(0)
  expect([...second!.pcm16, ...chunk]).toEqual([1, 2, 3, 4, 1, 2, 3, 4])

  for (const stop of leave) stop()
  publishMeetingMediaAudio(chunk, 2, 7)
  expect(packets).toHaveLength(2)
})

it('passes on chunks of up to 1 MiB', () => {
  const listener = vi.fn()
  const leave = subscribeMeetingMediaAudio(listener)
  publishMeetingMediaAudio(Buffer.alloc(1_048_577), 1, 1)
  expect(listener).not.toHaveBeenCalled()
  publishMeetingMediaAudio(Buffer.alloc(1_048_576), 1, 1)
  expect(listener).toHaveBeenCalledOnce()
  // The set of listeners belongs to the module, so one left behind would still be called by later
  // tests.
  leave()
})
