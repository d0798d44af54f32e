const MAX_TRANSCRIPT_CHARS = 6000
/** The room for the beginning, the middle and the end of a longer transcript. */
const HEAD_CHARS = 2000
const MIDDLE_CHARS = 2000
const TAIL_CHARS = 2000

/** The text from which a quick title and summary are made: the whole transcript, or three excerpts of a long one. */
export function assembleTranscript(sentences: readonly { speaker?: string | null; text: string }[]): string {
  const lines = sentences.map(({ speaker, text }) => `${speaker ?? 'Unknown'}: ${text}`)
  const whole = lines.join('\n')
  if (whole.length <= MAX_TRANSCRIPT_CHARS) return whole

  const head = lines.splice(0, Math.max(1, countThatFit(lines, HEAD_CHARS)))
  const tail = lines.splice(lines.length - countThatFit(lines.toReversed(), TAIL_CHARS))
  const excerpts = [head, centreOf(lines), tail].filter((excerpt) => excerpt.length > 0)
  return excerpts.map((excerpt) => excerpt.join('\n')).join('\n[...]\n')
}

function countThatFit(lines: readonly string[], room: number): number {
  let length = 0
  const firstLeftOut = lines.findIndex((line) => (length += line.length + 1) > room)
  return firstLeftOut === -1 ? lines.length : firstLeftOut
}

/** The middle line, and as many on both sides of it as there is room for. */
function centreOf(lines: readonly string[]): string[] {
  let first = Math.floor(lines.length / 2)
  let last = first
  let length = lines[first]?.length ?? 0
  const take = (line: string | undefined) => {
    const fits = line !== undefined && length + line.length + 1 <= MIDDLE_CHARS
    if (fits) length += line.length + 1
    return fits
  }
  for (let span = -1; span !== last - first;) {
    span = last - first
    if (take(lines[first - 1])) first--
    if (take(lines[last + 1])) last++
  }
  return lines.slice(first, last + 1)
}
