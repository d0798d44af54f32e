/** A word and when it was said, in milliseconds from the beginning of the sound. */
export interface Word {
  text: string
  startMs: number
  endMs: number
}

const MS_PER_FRAME = 10

/**
 * Reads a line of the recogniser. Nine fields on the whole piece come first, then four for each word, which begin with its first
 * frame and end with its text, and at last the number of frames.
 */
export function parseWords(line: string): Word[] {
  const fields = line.trim().split(' ').slice(9)
  const words: Word[] = []
  for (let index = 0; index + 4 < fields.length; index += 4) {
    const [start, , , text = '', end] = fields.slice(index)
    // Silence and noise stand in brackets; a number in them says which pronunciation it was.
    if (/^[<[+]/.test(text)) continue
    words.push({ text: text.replace(/\(\d+\)$/, ''), startMs: Number(start) * MS_PER_FRAME, endMs: Number(end) * MS_PER_FRAME })
  }
  return words
}
