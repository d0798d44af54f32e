/*
 * Drives the poster handlers with a plain object in place of a video element, so that a test can
 * set its duration and position and read where a handler leaves it.
 */
import { renderHook } from '@testing-library/react'
import type { SyntheticEvent } from 'react'
import { expect, it } from 'vitest'
import { usePosterFrame } from './use-poster-frame.ts'

/**
 * One video object serves all calls of a test, so the position left by one handler is what the
 * next one finds.
 */
function player(duration: number) {
  const video = { duration, currentTime: 0, videoHeight: 720 }
  const { result, rerender } = renderHook((source: string) => usePosterFrame(source), { initialProps: 'first' })
  /** Answers where the video stands afterwards. */
  function fire(handler: keyof typeof result.current, change?: Partial<typeof video>): number {
    // The change is written into the video before the handler runs, as an event tells of something
    // that has already happened.
    result.current[handler]({ currentTarget: Object.assign(video, change) } as SyntheticEvent<HTMLVideoElement>)
    return video.currentTime
  }
  return { fire, rerender }
}

// A quarter of 4 s is 1 s, while a quarter of 600 s would be 150 s and is held to the limit of 2
// s.
it.each([
  [4, 1],
  [600, 2]
])('rests a video of %i s at %i s, and plays it from the beginning', (duration, poster) => {
  const { fire } = player(duration)
  // Playing starts 0.6 s past the poster and still goes back to 0. The later duration change
  // leaves it there, because playing has settled the poster.
  expect([fire('onLoadedMetadata'), fire('onSeeking'), fire('onPlay', { currentTime: poster + 0.6 }), fire('onDurationChange')]).toEqual([
    poster,
    poster,
    0,
    0
  ])
})

it('waits for a duration, leaves the viewer’s own seek alone, and begins anew with another source', () => {
  const { fire, rerender } = player(Infinity)
  expect([fire('onLoadedMetadata'), fire('onDurationChange', { duration: 60 })]).toEqual([0, 2])
  fire('onSeeking', { currentTime: 30 })
  // The seek to 30 settled the poster, so playing from 2 is not sent back, although 2 is the
  // poster's own time.
  expect(fire('onPlay', { currentTime: 2 })).toBe(2)
  rerender('second')
  expect(fire('onLoadedMetadata', { currentTime: 0 })).toBe(2)
})
