import type { EditorState, Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep } from '@tiptap/pm/transform'
import { lastingIdAt } from '../../document/shared-blocks.ts'

/** A block that is turned into another stays the same block. By its id, a colleague who is typing there finds it again. */
export function keepBlockIds(state: EditorState, change: Transaction): void {
  change.steps.slice().forEach((step, index) => {
    if (!(step instanceof ReplaceAroundStep)) return
    const back = change.mapping.slice(0, index).invert()
    state.doc.nodesBetween(back.map(step.from, -1), back.map(step.to), (node, pos) => {
      if (!node.isTextblock) return true
      const { pos: inside, deletedAcross } = change.mapping.mapResult(pos + 1, node.content.size > 0 ? 1 : -1)
      const $now = change.doc.resolve(inside)
      const isNameless = !deletedAcross && $now.parent.isTextblock && $now.parent.attrs.id === null
      if (isNameless) change.setNodeAttribute($now.before(), 'id', lastingIdAt(state, pos))
      return false
    })
  })
}
