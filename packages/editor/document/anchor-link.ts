import type { Editor } from '@tiptap/core'
import { getExtensionByName } from './editor-abilities.ts'

export const getNodeIdAttributeName = (editor: Editor): string => getExtensionByName(editor, 'uniqueID')?.options.attributeName ?? 'data-id'

/** A page that keeps its route in the hash, as the app does, has no room there for a block: such a link would lead nowhere. */
export const canLinkToBlocks = () => !location.hash.startsWith('#/')

/** The block that the page's address names. */
export const targetIdOfLocation = () => (canLinkToBlocks() && location.hash.slice(1)) || undefined

export function anchorLinkTo(id: string): string {
  const address = new URL(location.href)
  address.searchParams.set('source', 'copy_link')
  address.hash = id
  return address.href
}

/** Where the block begins that a link names: by its id or, as Markdown has it, by the words of a heading. */
export function positionOfPlace(editor: Editor, place: string): number | undefined {
  const attribute = getNodeIdAttributeName(editor)
  let found: number | undefined
  editor.state.doc.descendants((node, position) => {
    if (node.attrs[attribute] === place || (node.type.name === 'heading' && headingAnchor(node.textContent) === place)) found ??= position
    return found === undefined
  })
  return found
}

/** "Part 2: Prices" is linked to as "part-2-prices". */
function headingAnchor(heading: string): string {
  return heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-')
}
