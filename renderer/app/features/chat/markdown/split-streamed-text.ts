import remend from 'remend'

const PIECE_LENGTH = 600
/** Nobody knows yet what they mark. */
const LAST_SIGNS = /(?<![*_~`])[*_~`]+$|\]$|<\/?\w*$/
/** Of a tag, only the name is awaited: whatever follows a "<" that begins none would stay hidden. */
const ONLY_MARKS = { linkMode: 'text-only', katex: false, htmlTags: false } as const

/**
 * Cuts a text that is still growing between its blocks, so that only the last piece has to be parsed again. A cut depends on nothing
 * that comes after it. What that piece has begun to mark is marked to its end, so that no signs show.
 */
export function splitStreamedText(text: string): string[] {
  const pieces: string[] = []
  let start = 0
  let openFence: string | undefined
  for (const { index, 0: match, 1: fence } of text.matchAll(/^ *(`{3,}|~{3,})|\n\n(?=\S)/gm)) {
    if (fence) openFence = openFence ? (fence.startsWith(openFence) ? undefined : openFence) : fence
    if (fence || openFence || index - start < PIECE_LENGTH) continue
    pieces.push(text.slice(start, index))
    start = index + match.length
  }
  return [...pieces, remend(text.slice(start).replace(LAST_SIGNS, ''), ONLY_MARKS)]
}
