/** An answer reaches the browser in one piece, through the main process's memory. */
const MOST_OF_A_RANGE = 1 << 20
const MOST_OF_A_WHOLE = 64 << 20

/** The bytes of an answer with its headers. Of a long range only the beginning is read; a player asks for the rest by itself. */
export async function readAnswer(answer: Response): Promise<{ body: Buffer; headers: Headers }> {
  const headers = new Headers(answer.headers)
  const [, start, size] = /^bytes (\d+)-\d+\/(\d+)$/.exec(headers.get('content-range') ?? '') ?? []
  const most = start === undefined ? MOST_OF_A_WHOLE : MOST_OF_A_RANGE
  const pieces: Uint8Array[] = []
  let length = 0
  // Leaving the loop cancels the rest.
  for await (const piece of answer.body ?? []) {
    pieces.push(piece)
    length += piece.length
    if (length <= most) continue
    if (start === undefined) throw new Error('The answer is too long to be sent whole.')
    headers.set('content-range', `bytes ${start}-${Number(start) + length - 1}/${size}`)
    headers.set('content-length', String(length))
    break
  }
  return { body: Buffer.concat(pieces), headers }
}
