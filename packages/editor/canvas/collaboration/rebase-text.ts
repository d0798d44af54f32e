import type { Node } from '@tiptap/pm/model'

/** One character for each position of a text block. */
const textOf = (block: Node) => block.textBetween(0, block.content.size, '', '\ufffc')

/** The one stretch in which two blocks' texts differ. It ends at `oldEnd` in the first, and at `newEnd` in the second. */
function difference(older: Node, newer: Node) {
  const [was, is] = [textOf(older), textOf(newer)]
  let [start, oldEnd, newEnd] = [0, was.length, is.length]
  while (start < Math.min(oldEnd, newEnd) && was[start] === is[start]) start++
  while (start < Math.min(oldEnd, newEnd) && was[oldEnd - 1] === is[newEnd - 1]) [oldEnd, newEnd] = [oldEnd - 1, newEnd - 1]
  // An emoji's two halves stay together.
  if (/[\ud800-\udbff]/.test(was[start - 1] ?? '')) start--
  if (/[\udc00-\udfff]/.test(was[oldEnd] ?? '')) [oldEnd, newEnd] = [oldEnd + 1, newEnd + 1]
  return { start, oldEnd, newEnd, size: oldEnd + newEnd - 2 * start }
}

/**
 * A colleague has copied one of these versions of a block. Answers what the user has typed from there to the latest, and where in the copy that belongs.
 * What the colleague has written into the copy is never replaced.
 */
export function missedEdit(versions: Node[], latest: Node, copy: Node) {
  const distances = versions.map((version) => difference(version, copy).size)
  const copied = versions[distances.lastIndexOf(Math.min(...distances))]!
  const [own, theirs] = [difference(copied, latest), difference(copied, copy)]
  const slice = latest.slice(own.start, own.newEnd)

  if (own.oldEnd <= theirs.start) return { from: own.start, to: own.oldEnd, slice }
  if (own.start < theirs.oldEnd) return { from: theirs.newEnd, to: theirs.newEnd, slice }
  const shift = theirs.newEnd - theirs.oldEnd
  return { from: own.start + shift, to: own.oldEnd + shift, slice }
}

/** The same place in another version of a block. */
export function offsetIn(newer: Node, older: Node, offset: number): number {
  const { start, oldEnd, newEnd } = difference(older, newer)
  return offset <= start ? offset : Math.max(offset - oldEnd, 0) + newEnd
}
