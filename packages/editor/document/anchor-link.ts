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
