import { findChildren } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import { ContentType, findIndexSS, Item, XmlElement, type Doc, type Transaction } from 'yjs'

// A block that comes back without its last words may be a copy made too early, or the work of somebody who deleted them.
// So whoever copies a block unchanged says so beside the note: its id, and how long its text was. Other clients need not know of it.

/** An id for a block that has none, on which all clients agree without asking each other. */
export const derivedId = ({ _item }: XmlElement) => `${_item?.id.client}-${_item?.id.clock}`
const isDerivedId = (id: string) => /^\d+-\d+$/.test(id)

const UNDO = 'undo'

export const copiedBlocksOf = (ydoc: Doc) => ydoc.getMap<number>('copiedBlocks')

/** The text blocks that a change of the user has written anew, with what they are in the editor. */
export function writtenBlocks({ doc: { clientID, store }, mapping }: ProsemirrorBinding, change: Transaction): [XmlElement, Node][] {
  const structs = store.clients.get(clientID) ?? []
  const firstClock = change.beforeState.get(clientID) ?? 0
  const last = structs.at(-1)
  if (!last || last.id.clock + last.length <= firstClock) return []

  return structs.slice(findIndexSS(structs, firstClock)).flatMap((struct): [XmlElement, Node][] => {
    const element = struct instanceof Item && !struct.deleted && struct.content instanceof ContentType ? struct.content.type : undefined
    const block = element instanceof XmlElement ? (mapping.get(element) as Node | undefined) : undefined
    return block?.isTextblock ? [[element as XmlElement, block]] : []
  })
}

/** Notes the unchanged copies among the blocks that the change being written has made. */
export function noteCopies(binding: ProsemirrorBinding, before: Node): void {
  let originalSizes: Map<unknown, number[]> | undefined
  for (const [, { attrs, content }] of writtenBlocks(binding, binding.doc._transaction!)) {
    const { id } = attrs
    if (!id) continue
    originalSizes ??= textSizesById(before)
    const sizes = originalSizes.get(id)
    if (sizes ? sizes.includes(content.size) : isDerivedId(id)) copiedBlocksOf(binding.doc).set(id, content.size)
  }
}

function textSizesById(doc: Node): Map<unknown, number[]> {
  const sizes = new Map<unknown, number[]>()
  for (const { node } of findChildren(doc, ({ isTextblock }) => isTextblock)) {
    const { id } = node.attrs
    if (id) sizes.set(id, [...(sizes.get(id) ?? []), node.content.size])
  }
  return sizes
}

/** An undo brings blocks back as they once were, and is never meant to take a colleague's words. */
export const noteUndo = (ydoc: Doc) => copiedBlocksOf(ydoc).set(UNDO, 0)

/** Which of a block's versions these changes from afar may have copied. None, if its text was changed on purpose. */
export function copiedVersions(changes: Transaction[], id: string, versions: Node[]): Node[] {
  const copied = copiedBlocksOf(changes[0]!.doc)
  const isNoted = (key: string) => changes.some(({ changed }) => (changed as Map<unknown, Set<string | null>>).get(copied)?.has(key))
  if (isNoted(UNDO)) return versions
  return isNoted(id) ? versions.filter(({ content }) => content.size === copied.get(id)) : []
}
