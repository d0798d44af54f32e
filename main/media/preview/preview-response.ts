/*
 * Turns a player's request into a response in steps that each may end it: method, known playback
 * name, file on disk, then range. The size found on disk feeds both the range check and the length
 * headers, and the body is streamed from the same path in pieces.
 */
import { createReadStream } from 'node:fs'
import { lstat } from 'node:fs/promises'
import { extname } from 'node:path'
import { playbackName } from '../session/session-folder.ts'
import { parseRange, type ByteRange } from './parse-range.ts'

const BASE_HEADERS = { 'Accept-Ranges': 'bytes', 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' }
const CONTENT_TYPES = new Map([
  [`/${playbackName('webm')}`, 'video/webm'],
  [`/${playbackName('mp4')}`, 'video/mp4']
])
const PIECE_BYTES = 256 * 1024

/** Answers a player's request with the file that its address stands for, whole or one range of it. */
export async function createMeetingMediaPreviewResponse(request: Request, resolvePath: (url: string) => string | null): Promise<Response> {
  const isReading = request.method === 'GET' || request.method === 'HEAD'
  // A refused method or an unparsable address leaves an empty pathname, which matches no content
  // type.
  const pathname = isReading && URL.canParse(request.url) ? new URL(request.url).pathname : ''
  const type = CONTENT_TYPES.get(pathname)
  // The given headers are spread last, so a length set by the caller replaces the default of 0.
  const answer = (status: number, headers: Record<string, string> = {}, body: ReadableStream | null = null): Response =>
    new Response(body, { status, headers: { ...BASE_HEADERS, 'Content-Type': type ?? 'video/webm', 'Content-Length': '0', ...headers } })
  if (!isReading) return answer(405, { Allow: 'GET, HEAD' })

  // Without a known type the resolver isn't asked at all. The path it gives must also end in the
  // extension of the address, so an mp4 isn't sent as webm.
  const file = type && (await findFile(() => resolvePath(request.url), extname(pathname)))
  if (!file) return answer(404)
  const range = parseRange(request.headers.get('range'), file.size)
  if (range === 'multiple') return answer(400)
  if (range === 'invalid') return answer(416, { 'Content-Range': `bytes */${file.size}` })

  // HEAD gets the same status and headers as GET, but opens no file.
  const body = request.method === 'GET' ? streamOf(file.path, range) : null
  if (!range) return answer(200, { 'Content-Length': String(file.size) }, body)
  const { start, end } = range
  // Both ends are inclusive, hence the 1: bytes 2-3 have a length of 2.
  return answer(206, { 'Content-Length': String(end - start + 1), 'Content-Range': `bytes ${start}-${end}/${file.size}` }, body)
}

/**
 * Takes the resolver as a function so that its exceptions, like those of the disk, end as
 * undefined and thus as a 404.
 */
async function findFile(resolve: () => string | null, extension: string): Promise<{ path: string; size: number } | undefined> {
  try {
    const path = resolve()
    if (!path?.endsWith(extension)) return undefined
    // Unlike stat, lstat doesn't follow a symbolic link, so a link fails the isFile check.
    const entry = await lstat(path)
    return entry.isFile() ? { path, size: entry.size } : undefined
  } catch {
    return undefined
  }
}

/** Opens the file at the first read. A failed read ends only this answer, and a cancelled answer closes its file. */
function streamOf(path: string, range: ByteRange | undefined): ReadableStream<Uint8Array> {
  let pieces: AsyncIterator<Buffer> | undefined
  return new ReadableStream(
    {
      // With a high-water mark of 0 the stream pulls when a reader asks, not ahead of it.
      async pull(stream) {
        pieces ??= createReadStream(path, { ...range, highWaterMark: PIECE_BYTES })[Symbol.asyncIterator]()
        const piece = await pieces.next()
        if (piece.done) stream.close()
        else stream.enqueue(piece.value)
      },
      // Ending the iterator destroys the read stream behind it. Before the first read there is
      // none, and nothing needs closing.
      async cancel() {
        await pieces?.return?.()
      }
    },
    { highWaterMark: 0 }
  )
}
