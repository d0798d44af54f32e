import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Attrs, type Mark } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { HIGHLIGHT_COLORS, TEXT_COLORS } from '../actions/colors/color-tables.ts'

/** These have a shade for each theme. Words in or on any other could not be seen in one of them. */
const NOTE_COLORS = new Set<unknown>([...TEXT_COLORS, ...HIGHLIGHT_COLORS].map(({ value }) => value))

/** Gives pasted words and cells the colours of the note, unless they bring some of a note's. */
export const pastedColors = Extension.create({
  name: 'pastedColors',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: { transformPasted: ({ content, openStart, openEnd }) => new Slice(inNoteColors(content), openStart, openEnd) }
    })
  ]
})

const inNoteColors = ({ content }: Fragment): Fragment =>
  Fragment.fromArray(
    content.map((node) => {
      const marks = node.marks.flatMap(withNoteColor)
      return node.isText ? node.mark(marks) : node.type.create(withNoteBackground(node.attrs), inNoteColors(node.content), marks)
    })
  )

const withNoteBackground = (attrs: Attrs): Attrs =>
  'backgroundColor' in attrs && !NOTE_COLORS.has(attrs.backgroundColor) ? { ...attrs, backgroundColor: null } : attrs

function withNoteColor(mark: Mark): Mark[] {
  if (!('color' in mark.attrs) || NOTE_COLORS.has(mark.attrs.color)) return [mark]
  return mark.type.name === 'highlight' ? [mark.type.create()] : []
}
