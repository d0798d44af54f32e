import { getMarkRange, type Editor, type Range } from '@tiptap/core'
import { LINK_POPOVER_HEIGHT, LINK_POPOVER_WIDTH } from '../../links/link-edit-form.tsx'
import type { LinkFields } from '../../links/use-link-editor.ts'

export interface HoveredLink extends LinkFields {
  element: HTMLAnchorElement
}

const WINDOW_MARGIN = 8
const GAP = 4

/** The whole link that an anchor of the document shows, whatever other marks divide its text. */
export function readLink(
  { view, state: { doc, schema } }: Editor,
  element: HTMLAnchorElement
): (HoveredLink & { range: Range }) | undefined {
  if (!view.dom.contains(element) || !schema.marks.link) return undefined
  const url = element.getAttribute('href') ?? ''
  const range = getMarkRange(doc.resolve(view.posAtDOM(element, 0)), schema.marks.link, { href: url })
  return range ? { url, text: doc.textBetween(range.from, range.to), element, range } : undefined
}

/** Where a link is now, unless somebody has changed it since it was hovered. */
export function findLinkRange(editor: Editor, { element, url, text }: HoveredLink): Range | undefined {
  const now = readLink(editor, element)
  return now?.url === url && now.text === text ? now.range : undefined
}

/** Below the link, or above it where the form would not fit. */
export function placeCard(link: DOMRect): { left: number; top?: number; bottom?: number } {
  const overflows = link.left + LINK_POPOVER_WIDTH > innerWidth
  const left = Math.max(overflows ? innerWidth - LINK_POPOVER_WIDTH - WINDOW_MARGIN : link.left, WINDOW_MARGIN)
  const top = link.bottom + GAP
  return top + LINK_POPOVER_HEIGHT > innerHeight - WINDOW_MARGIN ? { left, bottom: innerHeight - link.top + GAP } : { left, top }
}
