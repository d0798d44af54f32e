/*
 * Checks the frame reader against a stream whose frames the test writes itself, so that a cancel
 * can fall exactly between a read and its frame.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { openFrameReader } from './media-tracks.ts'

it('ends a cancelled reader at once, and lets go of the screen when the frame that was on its way is closed', async () => {
  const { readable, writable } = new TransformStream()
  vi.stubGlobal(
    'MediaStreamTrackProcessor',
    class {
      readable = readable
    }
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  const [stop, first, late] = [vi.fn(), { close: vi.fn() }, { close: vi.fn() }]
  const reader = openFrameReader({ clone: () => ({ stop }) } as never)!
  const writer = writable.getWriter()
  void writer.write(first)
  expect((await reader.read()).value).toBe(first)

  const waiting = reader.read()
  // Gives the second read time to reach the source, so that the cancel finds a frame on its way.
  await new Promise((resolve) => setTimeout(resolve))
  await reader.cancel()
  expect((await waiting).done).toBe(true)
  expect(stop).not.toHaveBeenCalled()

  void writer.write(late)
  await vi.waitFor(() => expect(stop).toHaveBeenCalled())
  expect(late.close).toHaveBeenCalled()
  // A frame that was handed over belongs to its reader, who has to close it.
  expect(first.close).not.toHaveBeenCalled()
})
