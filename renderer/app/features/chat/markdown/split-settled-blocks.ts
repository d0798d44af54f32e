const PIECE_LENGTH = 600

/**
 * Cuts a text that is still growing between its blocks, so that only the last piece has to be parsed again. A cut depends on nothing
 * that comes after it.
 */
export function splitSettledBlocks(text: string): string[] {
  const pieces: string[] = []
  let start = 0
  let openFence: string | undefined
  for (const { index, 0: match, 1: fence } of text.matchAll(/^ *(`{3,}|~{3,})|\n\n(?=\S)/gm)) {
    if (fence) openFence = openFence ? (fence.startsWith(openFence) ? undefined : openFence) : fence
    if (fence || openFence || index - start < PIECE_LENGTH) continue
    pieces.push(text.slice(start, index))
    start = index + match.length
  }
  return [...pieces, text.slice(start)]
}
