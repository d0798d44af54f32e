import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Mark, type Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { HIGHLIGHT_COLORS, TEXT_COLORS } from '../actions/colors/color-tables.ts'

/** These have a shade for each theme. All others were chosen for one background, and the words could not be seen on another. */
const NOTE_COLORS = new Set<unknown>([...TEXT_COLORS, ...HIGHLIGHT_COLORS].map(({ value }) => value))

/** Gives pasted words the colours of the note, unless they bring some of a note's. */
export const pastedColors = Extension.create({
  name: 'pastedColors',
  // After a lone cell has become its words.
  priority: 1,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: { transformPasted: ({ content, openStart, openEnd }) => new Slice(inNoteColors(content), openStart, openEnd) }
    })
  ]
})

/** Whether a cell brings the background for which the colours of its words were chosen. */
const hasOwnBackground = ({ attrs: { backgroundColor: color } }: Node): boolean =>
  Boolean(color) && !NOTE_COLORS.has(color) && !/^(transparent|rgba)/.test(color)

const inNoteColors = ({ content }: Fragment): Fragment =>
  Fragment.fromArray(
    content.map((node: Node) =>
      hasOwnBackground(node) ? node : node.copy(inNoteColors(node.content)).mark(node.marks.flatMap(withNoteColor))
    )
  )

function withNoteColor(mark: Mark): Mark[] {
  if (!('color' in mark.attrs) || NOTE_COLORS.has(mark.attrs.color)) return [mark]
  return mark.type.name === 'highlight' ? [mark.type.create()] : []
}
