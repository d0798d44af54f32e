import { afterEach, expect, it, vi } from 'vitest'
import { downloadImage, pictureFileName } from './download-image.ts'

afterEach(() => void vi.restoreAllMocks())

it.each([
  ['chart.PNG', 'https://a.test/x.gif', '', 'chart.PNG'],
  ['photo.final', 'https://a.test/x.PNG?v=1', '', 'photo.final.png'],
  ['invoice.exe', 'https://a.test/x.exe', 'image/svg+xml', 'invoice.exe.svg'],
  ['a', 'https://a.test/x', 'image/exe', 'a.jpg']
])('names %s from %s (%s) as %s', (hint, address, type, expected) => {
  expect(pictureFileName(hint, address, type)).toBe(expected)
})

it.each([
  ['https://a.test/a.png', () => new Response('MZ', { headers: { 'content-type': 'application/x-msdownload' } }), false],
  ['file://host/share/a.png', () => new Response(), false],
  ['https://a.test/a.png', () => new Response(null, { status: 403 }), true]
])('saves nothing of %s that is no picture, and opens only what it could not fetch (%#)', async (src, respond, opens) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(respond())
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const save = vi.spyOn(HTMLAnchorElement.prototype, 'click')
  expect([await downloadImage(src, 'a', {}), open.mock.calls.length > 0, save.mock.calls]).toEqual([opens, opens, []])
})
