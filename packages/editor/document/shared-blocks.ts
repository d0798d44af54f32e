import { findChildren } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { ySyncPluginKey, type ProsemirrorBinding } from '@tiptap/y-tiptap'
import { XmlElement, XmlFragment } from 'yjs'
import type { NodeTarget } from '../schema/selected-nodes.ts'
import { derivedId } from './copied-blocks.ts'

export const bindingOf = (state: EditorState): ProsemirrorBinding | undefined => ySyncPluginKey.getState(state)?.binding

/** Whether a node of this type is one line of a list, with all that stands below it. */
export const isListItem = (typeName: string): boolean => typeName === 'listItem' || typeName === 'taskItem'

/** What stands in the shared document for the block around a position. */
export function sharedElementAt(state: EditorState, $pos: ResolvedPos): XmlElement | undefined {
  let shared: unknown = bindingOf(state)?.type
  for (let depth = 0; depth < $pos.depth; depth++) shared = shared instanceof XmlFragment ? shared.get($pos.index(depth)) : undefined
  return shared instanceof XmlElement ? shared : undefined
}

/** The id by which everybody knows the text block at a position, also where the backend wrote it without one. */
export function lastingIdAt(state: EditorState, pos: number): string | null {
  const $inside = state.doc.resolve(pos + 1)
  const element = sharedElementAt(state, $inside)
  return $inside.parent.attrs.id ?? (element ? derivedId(element) : null)
}

/** Blocks that the backend wrote have no id. With this one, a colleague who types there knows them again after a move. */
export function withNamedBlocks(state: EditorState, before: NodeTarget, moved: Node): Node {
  const alone = (node: Node) => state.doc.type.create(null, node)
  const nameless = (doc: Node) => findChildren(doc, ({ isTextblock, attrs }) => isTextblock && attrs.id === null)
  const ids = new Map(nameless(alone(before.node)).map(({ node, pos }) => [node, lastingIdAt(state, before.pos + pos)]))
  const naming = new Transform(alone(moved))
  for (const { node, pos } of nameless(naming.doc)) if (ids.get(node)) naming.setNodeAttribute(pos, 'id', ids.get(node))
  return naming.doc.child(0)
}

/**
 * Marks a change to be written to the shared document step by step.
 * From the result alone the binding has to guess, and may take a move for a swap of texts: what a colleague types then lands next door.
 */
export const shareStepByStep = (tr: Transaction): Transaction => tr.setMeta(STEP_BY_STEP, true)
export const isSharedStepByStep = (tr: Transaction): boolean => tr.getMeta(STEP_BY_STEP) === true
const STEP_BY_STEP = 'sharesStepByStep'
