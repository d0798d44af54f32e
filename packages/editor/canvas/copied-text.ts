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
  return (words ? linesOf(words) : linesIn(copied)).join('\n').replace(/\n+$/, '')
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
  return type.name === 'orderedList' ? `${list.start + index}. ` : '- '
}
