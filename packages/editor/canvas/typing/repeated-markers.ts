import { Extension, InputRule } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { isListItem } from '../../document/shared-blocks.ts'

const MARKERS: Record<string, (line: string, number: number) => boolean> = {
  bulletList: (typed) => /^[-*]$/.test(typed),
  orderedList: (typed, number) => typed === `${number}.`,
  taskList: (typed) => /^\[ ?\]$/.test(typed)
}

/** Whether a list already draws this marker before the line that a position is in. */
function isDrawnBefore($line: ResolvedPos, typed: string): boolean {
  if ($line.depth < 3 || !isListItem($line.node(-1).type.name) || $line.index(-1) > 0) return false
  const list = $line.node(-2)
  return MARKERS[list.type.name]!(typed, (list.attrs.start ?? 1) + $line.index(-2))
}

/** Drops a number, dash or box that the user types although the list has just drawn it. */
export const repeatedMarkers = Extension.create({
  name: 'repeatedMarkers',
  addInputRules: () => [
    new InputRule({
      find: /^(\S{1,4}|\[ \]) $/,
      handler({ state, range, match: [, typed = ''] }) {
        if (!isDrawnBefore(state.doc.resolve(range.from), typed)) return null
        state.tr.delete(range.from, range.to)
      }
    })
  ]
})
