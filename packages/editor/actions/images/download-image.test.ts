/*
 * Checks how downloaded pictures are named and that nothing is saved when the answer is no
 * picture, with fetch, window.open and the link's click replaced by spies.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { toast } from '#packages/ui/index.ts'
import { downloadImage, pictureFileName } from './download-image.ts'

vi.mock('#packages/ui/index.ts', () => ({ toast: vi.fn() }))

afterEach(() => {
  vi.restoreAllMocks()
  // Each row counts its toasts from zero.
  vi.mocked(toast).mockClear()
})

// A picture ending in the hint wins, then the address, then the content type; image/exe yields no
// picture ending, so .jpg is used.
it.each([
  ['chart.PNG', 'https://a.test/x.gif', '', 'chart.PNG'],
  ['photo.final', 'https://a.test/x.PNG?v=1', '', 'photo.final.png'],
  ['invoice.exe', 'https://a.test/x.exe', 'image/svg+xml', 'invoice.exe.svg'],
  ['a', 'https://a.test/x', 'image/exe', 'a.jpg']
])('names %s from %s (%s) as %s', (hint, address, type, expected) => {
  expect(pictureFileName(hint, address, type)).toBe(expected)
})

it.each([
  ['https://a.test/a.png', () => new Response('MZ', { headers: { 'content-type': 'application/x-msdownload' } }), false, 1],
  ['file://host/share/a.png', () => new Response(), false, 0],
  ['https://a.test/a.png', () => new Response(null, { status: 403 }), true, 0]
])('saves nothing of %s that is no picture, and opens only what it could not fetch (%#)', async (src, respond, opens, tells) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(respond())
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const save = vi.spyOn(HTMLAnchorElement.prototype, 'click')
  // The second value serves twice: the download succeeds exactly when a window was opened. The
  // empty list means no link was clicked.
  expect([await downloadImage(src, 'a', {}), open.mock.calls.length > 0, save.mock.calls]).toEqual([opens, opens, []])
  // In words only where the user would otherwise see nothing happen.
  expect(vi.mocked(toast).mock.calls.length).toBe(tells)
})
