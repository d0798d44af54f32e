/*
 * Turns an annotation's target into the short texts that describe it: a heading made from the
 * caller's labels, and the excerpt where there is one. Both branch on the target's kind and, for
 * files, on the selector's type. For an element, the tag is cut from its CSS path, mapped to a
 * kind and then looked up in the labels.
 */
import type { ChatAnnotationTarget, WidgetPart } from './annotations.ts'

type ElementKind = 'heading' | 'paragraph' | 'image' | 'table' | 'button' | 'link' | 'element'

/** The words of which an annotation's heading is made. */
export interface ChatAnnotationLabels {
  selectedText: string
  widgetParts?: Partial<Record<WidgetPart, string>>
  page: (page: number) => string
  elementKinds: Record<ElementKind, string>
}

const ELEMENT_KINDS = new Map<string, ElementKind>([
  ['p', 'paragraph'],
  ['img', 'image'],
  ['table', 'table'],
  ['button', 'button'],
  ['a', 'link']
])

export function getChatAnnotationExcerpt(target: ChatAnnotationTarget): string | null {
  if (target.kind !== 'output_file') return target.excerpt
  const { selector } = target
  // Cells and whole files have no excerpt field, so null means that there is no quoted text.
  return selector.type === 'cells' || selector.type === 'whole_file' ? null : selector.excerpt
}

export function getChatAnnotationElementKind(tag: string): ElementKind {
  // An unlisted tag, such as 'h7' or the empty string, counts as 'element'.
  return /^h[1-6]$/.test(tag) ? 'heading' : (ELEMENT_KINDS.get(tag) ?? 'element')
}

/** The name of a widget part for which the caller has none. */
export function widgetPartFallback(part: WidgetPart): string {
  // For example, 'table_row' becomes 'Table row'.
  return part.charAt(0).toUpperCase() + part.slice(1).replaceAll('_', ' ')
}

export function getChatAnnotationHeading(target: ChatAnnotationTarget, labels: ChatAnnotationLabels): string {
  if (target.kind === 'chat_message') return labels.selectedText
  if (target.kind === 'widget_part') {
    const label = labels.widgetParts?.[target.part] ?? widgetPartFallback(target.part)
    return target.section_id ? `${label} · ${target.section_id}` : label
  }
  const { path, selector } = target
  // Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole path.
  const fileName = path.slice(path.lastIndexOf('/') + 1)
  switch (selector.type) {
    case 'whole_file':
    case 'text_quote':
      return fileName
    case 'pdf_text':
      return `${fileName} · ${labels.page(selector.page)}`
    case 'cells':
      return `${fileName} · ${selector.sheet ? `${selector.sheet}!` : ''}${selector.cell_range}`
    case 'element': {
      // 'body > h2.title' leaves 'h2.title', then 'h2', which is a heading. A last step such as
      // '#top' has no tag and falls back to the empty string.
      const lastStep = selector.css_path.split(' > ').at(-1)
      return `${fileName} · ${labels.elementKinds[getChatAnnotationElementKind(lastStep?.match(/^[a-z][a-z\d-]*/)?.[0] ?? '')]}`
    }
  }
}
