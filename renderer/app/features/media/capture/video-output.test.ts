/*
 * Feeds made-up frames through the real video output and checks what it draws, passes on and
 * tells. The helper replaces the frame reader, the film and the canvas context with fakes, runs
 * one output until its reader ends, and answers what those fakes were called with. The cases cover
 * placement, frames that need no drawing, and the pace.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { streamOf } from '../testing/fake-capture.ts'
import * as tracks from './media-tracks.ts'
import { createMeetingMediaVideoOutput } from './video-output.ts'

afterEach(() => void vi.restoreAllMocks())

/** Plays frames of one size into an output of 1920 by 1080. The reader ends after them, though the source lives. */
async function play(displayWidth: number, displayHeight: number, timestamps: number[]) {
  // One close function is shared by the source frames, so its count covers the whole run.
  const [drawImage, close, onFirstSourceFrame, onError] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()]
  const takeFrame = vi.fn(async (_frame: VideoFrame) => {})
  // A copy of a copy has the time -1. If the copy kept for the preview were passed on in place of
  // the output, -1 would turn up among the taken times.
  const clone = () => ({ timestamp: -1, clone, close() {} })
  const frames = timestamps.map((timestamp) => ({
    displayWidth,
    displayHeight,
    timestamp,
    close,
    clone: () => ({ ...clone(), timestamp })
  }))
  // The length is read before the shift, so the last frame still comes with done false.
  const read = async () => ({ done: frames.length === 0, value: frames.shift() })
  vi.spyOn(tracks, 'openFrameReader').mockReturnValue({ read } as never)
  vi.spyOn(tracks, 'openFilm').mockReturnValue({ stream: streamOf(), takeFrame })
  vi.spyOn(tracks, 'frameOf').mockImplementation((_canvas, timestamp) => ({ ...clone(), timestamp }) as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ fillRect() {}, drawImage } as never)
  createMeetingMediaVideoOutput({ sourceStream: streamOf(), width: 1920, height: 1080, frameRate: 15, onError, onFirstSourceFrame })
  // The error doubles as the signal that the frames before it have been dealt with.
  await vi.waitFor(() => expect(onError).toHaveBeenCalledWith(new Error('The normalized recording frame reader ended unexpectedly.')))
  // Frames that the pacer drops must be closed as well.
  expect(close).toHaveBeenCalledTimes(timestamps.length)
  return {
    taken: takeFrame.mock.calls.map(([{ timestamp }]) => timestamp),
    drawn: drawImage.mock.calls,
    firstFrames: onFirstSourceFrame.mock.calls.flat()
  }
}

// A square of 1000 has the scale min(1.92, 1.08) = 1.08, so it is 1080 wide and starts at (1920 -
// 1080) / 2 = 420. A source without a size fills the output and is not told. Two frames are
// played, yet at most one is told.
it.each([
  { source: [1000, 1000], place: [420, 0, 1080, 1080], told: [{ scale: 1.08, upscaled: true }] },
  { source: [3840, 1080], place: [0, 270, 1920, 540], told: [{ scale: 0.5, upscaled: false }] },
  { source: [0, 0], place: [0, 0, 1920, 1080], told: [] }
])('fits a source of $source into the middle', async ({ source: [width, height], place, told }) => {
  const { drawn, firstFrames } = await play(width!, height!, [0, 100_000])
  expect(drawn[0]!.slice(1)).toEqual(place)
  expect(firstFrames).toMatchObject(told)
})

it('passes a frame on as it is when it has the right size already', async () => {
  const { drawn, taken, firstFrames } = await play(1920, 1080, [0, 100_000])
  expect([drawn, taken]).toEqual([[], [0, 100_000]])
  expect(firstFrames).toMatchObject([{ scale: 1, upscaled: false }])
})

// The step is floor(1000000 / 15) = 66666 microseconds. After 0 the next frame is due at 66666, so
// 66668 passes, and then 133336. The repeated 133336 and the late 20000 come before 199998 and are
// dropped. After the gap, 1000000 moves the due time along the same grid to 1066656, which drops
// 1040000 and lets 1070000 through.
it('draws one frame for each fifteenth of a second, and none twice or late', async () => {
  const sixty = Array.from({ length: 9 }, (_, index) => index * 16_667)
  const { taken } = await play(640, 360, [...sixty, 133_336, 20_000, 1_000_000, 1_040_000, 1_070_000])
  expect(taken).toEqual([0, 66_668, 133_336, 1_000_000, 1_070_000])
})
