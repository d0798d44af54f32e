/*
 * Checks the path of the bundled FFmpeg for packaged and unpackaged builds, and the error for a
 * target without one.
 */
import { expect, it } from 'vitest'
import { getBundledFfmpegPath } from './ffmpeg-program.ts'

it('finds the program of a build for users and of a run from the sources, for the targets that have one', () => {
  const where = { resourcesPath: '/resources', appPath: '/app' }
  expect(getBundledFfmpegPath({ ...where, platform: 'win32', arch: 'x64', isPackaged: true })).toBe('/resources/native/ffmpeg/ffmpeg.exe')
  expect(getBundledFfmpegPath({ ...where, platform: 'darwin', arch: 'arm64' })).toBe('/app/native/ffmpeg/darwin-arm64/ffmpeg')
  // Platform and architecture count as a pair: both occur among the targets, but not together.
  expect(() => getBundledFfmpegPath({ platform: 'win32', arch: 'arm64' })).toThrow('unavailable for win32-arm64; reinstall')
})
