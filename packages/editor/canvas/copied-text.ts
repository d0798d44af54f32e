import { Extension, getText, getTextSerializersFromSchema } from '@tiptap/core'
import type { Fragment, Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isListItem } from '../document/shared-blocks.ts'

/** Gives programs that take only plain text a line for each line of a note, with the sign that a list draws before it. */
export const copiedText = Extension.create({
  name: 'copiedText',
  addProseMirrorPlugins: () => [new Plugin({ props: { clipboardTextSerializer: ({ content }) => textOf(content) } })]
})

function textOf(copied: Fragment): string {
  const words = onlyLineOf(copied)
  const lines = words ? linesOf(words) : linesIn(copied)
  return lines.slice(0, lines.findLastIndex(Boolean) + 1).join('\n')
}

/** Words out of a list or a table are neither. */
function onlyLineOf({ childCount, firstChild }: Fragment): Node | undefined {
  if (childCount !== 1) return undefined
  return firstChild!.isTextblock ? firstChild! : onlyLineOf(firstChild!.content)
}

const linesIn = ({ content }: Fragment): string[] => content.flatMap(linesOf)

function linesOf(block: Node): string[] {
  const { isTextblock, isLeaf, type, children } = block
  if (isTextblock || isLeaf) {
    const textSerializers = getTextSerializersFromSchema(type.schema)
    return getText(type.schema.topNodeType.create(null, block), { textSerializers }).split('\n')
  }
  if (type.name === 'tableRow') return [children.map((cell) => linesIn(cell.content).join(' ')).join('\t')]
  return children.flatMap((child, index) => {
    if (!isListItem(child.type.name)) return linesOf(child)
    const sign = signOf(child, block, index)
    return linesIn(child.content).map((line, place) => (place === 0 ? sign : '  ') + line)
  })
}

function signOf({ attrs }: Node, { type, attrs: list }: Node, index: number): string {
  if (type.name === 'taskList') return attrs.checked ? '[x] ' : '[ ] '
  if (type.name !== 'orderedList') return '- '
  // Any program can store a text there, of which the list shows only the number.
  const start = Number.parseInt(list.start, 10)
  return `${(Number.isNaN(start) ? 1 : start) + index}. `
}
