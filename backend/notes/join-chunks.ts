const BATCH_MARKER = 'y-pk-batch#'

/** A client sends a message of more than a megabyte in pieces, between two texts. This hands on whole messages only. */
export function joinChunks(receive: (message: Uint8Array) => void): (data: Buffer, isBinary: boolean) => void {
  let chunks: Buffer[] | undefined
  return (data, isBinary) => {
    if (isBinary) return chunks ? void chunks.push(data) : receive(data)
    const text = data.toString()
    if (!text.startsWith(BATCH_MARKER)) throw new Error('The notes room takes no texts')
    const marker = JSON.parse(text.slice(BATCH_MARKER.length)) as { type: 'start' | 'end'; size: number }
    const whole = Buffer.concat(chunks ?? [])
    chunks = marker.type === 'start' ? [] : undefined
    if (marker.type === 'start') return
    if (whole.length !== marker.size) throw new Error('A piece of the message is missing')
    receive(whole)
  }
}
