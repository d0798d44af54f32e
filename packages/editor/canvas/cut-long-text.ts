import type { Transform } from '@tiptap/pm/transform'
import { MAX_LAID_OUT } from '../schema/note-bounds.ts'

/** Leaves each piece room to grow, or every letter that is written there would push out a word. */
const PIECE = MAX_LAID_OUT / 2
/** A piece ends with a line or a word, if one ends in this many letters. */
const LOOK_BACK = 1000

/** Makes several blocks of each one in a range that has more text than an editor lays out at once. */
export function cutLongText(change: Transform, from: number, to: number): void {
  const cuts: number[] = []
  change.doc.nodesBetween(from, to, (block, pos) => {
    const { size } = block.content
    if (!block.isTextblock || size <= MAX_LAID_OUT) return !block.isTextblock
    const text = block.textBetween(0, size, '', '\ufffc')
    const count = Math.ceil(size / PIECE)
    for (let piece = 1; piece < count; piece++) cuts.push(pos + 1 + endOfWords(text, Math.round((piece * size) / count)))
    return false
  })
  for (const pos of cuts.reverse()) {
    const { type, attrs } = change.doc.resolve(pos).parent
    change.split(pos, 1, [{ type, attrs: { ...attrs, id: null } }])
  }
}

function endOfWords(text: string, end: number): number {
  const last = text.slice(end - LOOK_BACK, end)
  const space = last.includes('\n') ? last.lastIndexOf('\n') : last.search(/\s\S*$/)
  if (space >= 0) return end - LOOK_BACK + space + 1
  // An emoji's two halves stay together.
  return /[\ud800-\udbff]/.test(text[end - 1]!) ? end - 1 : end
}
