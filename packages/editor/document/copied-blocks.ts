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
/** Under this name stands how much of a client's writing the latest copier had seen, by that client's clock. */
const seenOf = (clientId: number) => `seen-${clientId}`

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
  const { doc: ydoc } = binding
  const change = ydoc._transaction!
  const copied = copiedBlocksOf(ydoc)
  let originalSizes: Map<unknown, number[]> | undefined
  for (const [, { attrs, content }] of writtenBlocks(binding, change)) {
    const { id } = attrs
    if (!id) continue
    originalSizes ??= textSizesById(before)
    const sizes = originalSizes.get(id)
    if (sizes ? sizes.includes(content.size) : isDerivedId(id)) copied.set(id, content.size)
  }
  if (!change.changed.has(copied as never)) return
  for (const [clientId, clock] of change.beforeState) {
    if (clientId !== ydoc.clientID && copied.get(seenOf(clientId)) !== clock) copied.set(seenOf(clientId), clock)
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

function isNoted(changes: Transaction[], key: string): boolean {
  const copied = copiedBlocksOf(changes[0]!.doc)
  return changes.some(({ changed }) => (changed as Map<unknown, Set<string | null>>).get(copied)?.has(key))
}

/** Which of a block's versions these changes from afar may have copied. None, if its text was changed on purpose. */
export function copiedVersions(changes: Transaction[], id: string, versions: Node[]): Node[] {
  if (isNoted(changes, UNDO)) return versions
  const size = copiedBlocksOf(changes[0]!.doc).get(id)
  return isNoted(changes, id) ? versions.filter(({ content }) => content.size === size) : []
}

/** Whether whoever made copies in these changes from afar knew what this client had written at that time of its clock. */
export function hadSeen(changes: Transaction[], clock: number): boolean {
  const { doc } = changes[0]!
  return !isNoted(changes, UNDO) && (copiedBlocksOf(doc).get(seenOf(doc.clientID)) ?? 0) > clock
}
