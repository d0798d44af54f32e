import { MAX_BRIDGE_MESSAGE_BYTES } from './bridge-messages.ts'

/** Makes lines of a stream's pieces. A line that doesn't end in time is dropped whole, so none can fill the memory. */
export class LineSplitter {
  #buffer = ''
  #bufferedBytes = 0

  /** Answers with the lines that the chunk finishes, without blank ones. */
  push(chunk: string): string[] {
    const lines = chunk.split('\n')
    const rest = lines.pop()!
    if (lines.length > 0) {
      lines[0] = this.#isDiscarding ? '' : this.#buffer + lines[0]
      this.#buffer = ''
      this.#bufferedBytes = 0
    }
    this.#bufferedBytes += Buffer.byteLength(rest)
    this.#buffer = this.#isDiscarding ? '' : this.#buffer + rest
    return lines.filter((line) => line.trim())
  }

  get #isDiscarding(): boolean {
    return this.#bufferedBytes > MAX_BRIDGE_MESSAGE_BYTES
  }
}
