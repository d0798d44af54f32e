import { MarkdownManager } from '@tiptap/markdown'
import { noteSchemaExtensions } from './note-schema.ts'
import type { NoteContent } from './shared-note.ts'

let manager: MarkdownManager | undefined
const markdown = () => (manager ??= new MarkdownManager({ extensions: noteSchemaExtensions }))

function withCitations(node: NoteContent): NoteContent[] {
  if (node.type === 'codeBlock' || node.marks?.some(({ type }) => type === 'code')) return [node]
  if (node.text === undefined) return [node.content ? { ...node, content: node.content.flatMap(withCitations) } : node]

  return node.text.split(/\[(\d+)\]/).flatMap((piece, index): NoteContent[] => {
    const isNumber = index % 2 === 1
    if (isNumber) return [{ type: 'citationRef', attrs: { citationNumber: Number(piece) } }]
    return piece ? [{ ...node, text: piece }] : []
  })
}

/** A note has pictures only between its lines. One within a line becomes a link to it. */
function withoutPicturesInLines(node: NoteContent): NoteContent {
  const isLine = node.type === 'paragraph' || node.type === 'heading'
  const content = node.content?.flatMap((child): NoteContent[] => {
    if (!isLine || child.type !== 'image') return [withoutPicturesInLines(child)]
    const { src: href, alt } = child.attrs ?? {}
    return href ? [{ type: 'text', text: alt || href, marks: [{ type: 'link', attrs: { href } }] }] : []
  })
  return content ? { ...node, content } : node
}

/** Reads Markdown as a note. Outside code, `[3]` becomes a reference to citation 3. */
export function noteContentFromMarkdown(text: string): NoteContent {
  const blocks = withoutPicturesInLines(markdown().parse(text)).content ?? []
  return { type: 'doc', content: blocks.length > 0 ? blocks.flatMap(withCitations) : [{ type: 'paragraph' }] }
}

/** The library takes several times as long for each table within a table. */
const MAX_TABLES_WITHIN = 3
/** Above this number browsers, too, write no Roman numerals. The library would add up thousands for ever. */
const MAX_ROMAN = 3999

/**
 * What any program can have stored, as the library can write it: tables that lie too deep within others give way to what their cells hold,
 * and headings and lists are marked as the editor shows them.
 */
function writable(node: NoteContent, tables = 0): NoteContent {
  const attrs = { ...node.attrs }
  if (node.type === 'heading' && ![1, 2, 3, 4, 5, 6].includes(attrs.level)) attrs.level = 1
  const { start = 1 } = attrs
  if (node.type === 'orderedList' && !(start >= 0 && start <= MAX_ROMAN)) attrs.type = null

  const content = node.content?.flatMap((child): NoteContent[] => {
    const kept = writable(child, tables + Number(child.type === 'table'))
    if (child.type !== 'table' || tables <= MAX_TABLES_WITHIN) return [kept]
    return (kept.content ?? []).flatMap((row) => row.content ?? []).flatMap((cell) => cell.content ?? [])
  })
  return { ...node, attrs, ...(content && { content }) }
}

/** A last "3." or "- [ ]", of which the space behind it makes an item. */
const EMPTY_ITEM = /(?:^|\n) *(?:\d+\.|- \[[ x]\])$/

/** A note as Markdown, as the editor exports it. */
export function noteContentToMarkdown(content: NoteContent): string {
  const text = markdown().serialize(writable(content)).trimStart()
  const words = text.trimEnd()
  return text.slice(0, words.length + Number(EMPTY_ITEM.test(words)))
}
