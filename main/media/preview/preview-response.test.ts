/*
 * Runs the preview answer against real files in a temporary folder. A table sends Range headers
 * for a ten-byte file and compares status, headers and body. The other tests cover requests that
 * must be refused, and how long the file stays open while a body is read, cancelled or left
 * without its file.
 */
import { readdirSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { createMeetingMediaPreviewResponse } from './preview-response.ts'

function fileOf(content: string | Buffer): string {
  const path = join(temporaryFolder(), 'playback.mp4')
  writeFileSync(path, content)
  return path
}

/**
 * The resolver hands back the same path whatever the address, so a refusal of a name comes from
 * the handler's own checks.
 */
const ask = (path: string | null, init?: RequestInit, name = 'playback.mp4') =>
  createMeetingMediaPreviewResponse(new Request(`meeting-media://token/${name}`, init), () => path)

// With ten bytes, "bytes=-3" starts at 10 - 3 = 7 and ends at 9, while "bytes=-50" is held at 0.
// The last range of the 416 group ends at 2^53, one more than the largest safe integer.
it.each<[string | undefined, number, string | null, string]>([
  [undefined, 200, null, '0123456789'],
  ['bytes=0-', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=2-3', 206, 'bytes 2-3/10', '23'],
  ['bytes=8-99999', 206, 'bytes 8-9/10', '89'],
  ['bytes=-3', 206, 'bytes 7-9/10', '789'],
  ['bytes=-50', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=0-1,5-6', 400, null, ''],
  ...['bytes=5-4', 'bytes=10-', 'bytes=-0', 'bytes=-', 'items=0-1', 'bytes=0-9007199254740992'].map(
    (range): [string, number, string, string] => [range, 416, 'bytes */10', '']
  )
])('answers the range %s with %i', async (range, status, contentRange, body) => {
  const answer = await ask(fileOf('0123456789'), { headers: range ? { range } : {} })
  expect([answer.status, answer.headers.get('content-range'), await answer.text()]).toEqual([status, contentRange, body])
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'content-length': String(body.length),
    'content-type': 'video/mp4',
    'cache-control': 'no-store'
  })
})

it('serves nothing but a playback that is a file of its own, and only for reading', async () => {
  const path = fileOf('video')
  // The link's name ends in ".mp4" too, so it passes the extension check and is refused because
  // lstat sees a link, not a file.
  symlinkSync(path, `${path}.mp4`)
  const answers = await Promise.all([
    ask(path, { method: 'POST' }),
    ask(path, {}, 'other.mp4'),
    ask(path, {}, 'playback.webm'),
    ask(null),
    ask(`${path}.mp4`)
  ])
  expect(answers.map(({ status }) => status)).toEqual([405, 404, 404, 404, 404])
  const head = await ask(path, { method: 'HEAD' })
  expect([head.body, head.headers.get('content-length')]).toEqual([null, '5'])
})

it('closes the file of an answer that is cancelled, and fails only the answer whose file has gone', async () => {
  // At 4 MiB the file is far larger than one piece, so it must still be open after the first read.
  const path = fileOf(Buffer.alloc(4 << 20))
  const isOpen = () =>
    readdirSync('/proc/self/fd').some((descriptor) => {
      try {
        return readlinkSync(`/proc/self/fd/${descriptor}`) === path
      } catch {
        // A descriptor from the listing may be closed before its link is read, such as the one
        // used for the listing itself.
        return false
      }
    })
  const reader = (await ask(path)).body!.getReader()
  await reader.read()
  expect(isOpen()).toBe(true)
  await reader.cancel()
  await vi.waitFor(() => expect(isOpen()).toBe(false), 10_000)
  const answer = await ask(path)
  // The headers were already answered from the file's size, but its opening waits for the first
  // read, so the error surfaces in the body.
  rmSync(path)
  await expect(answer.arrayBuffer()).rejects.toThrow('ENOENT')
})
