/*
 * Plays one order of events: the page asks for a display, the ending function runs inside the
 * browser's own getDisplayMedia, and the track that arrives only afterwards must still be stopped.
 */
import { expect, it, vi } from 'vitest'
import { replaceDisplayMedia } from './display-media.ts'

it('lets go of what the desktop shares when the end comes while the browser is opening it', async () => {
  const shared = { stop: vi.fn() }
  const getDisplayMedia = async () => {
    endDisplays()
    return { getVideoTracks: () => [shared] }
  }
  vi.stubGlobal('MediaStream', class {})
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia } })
  const endDisplays = replaceDisplayMedia(
    async () => ({ surface: 'window' }),
    () => new Promise(() => {})
  )
  // There is no track to fill here.
  await navigator.mediaDevices.getDisplayMedia().catch(() => {})
  expect(shared.stop).toHaveBeenCalled()
})
