import type { JSONContent } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { XmlElement, XmlText, type XmlFragment } from 'yjs'

/** A mark that may overlap itself is stored under its name and a hash. */
const markNameOf = (storedName: string) => storedName.replace(/--[a-zA-Z0-9+/=]{8}$/, '')

/** Whether a shared note holds a node or a mark that the schema lacks. An editor bound to it would delete these for everybody. */
export function hasForeignContent(parent: XmlFragment, schema: Schema): boolean {
  return parent.toArray().some((child) => {
    if (child instanceof XmlElement) return !(child.nodeName in schema.nodes) || hasForeignContent(child, schema)
    if (!(child instanceof XmlText)) return true
    const runs: { insert: unknown; attributes?: object }[] = child.toDelta()
    return runs.some(
      ({ insert, attributes = {} }) =>
        typeof insert !== 'string' || Object.keys(attributes).some((name) => !(markNameOf(name) in schema.marks))
    )
  })
}

/** A note that the schema can show: foreign marks are dropped, and foreign nodes give way to what they hold. */
export function keepKnownContent(note: JSONContent, schema: Schema): JSONContent {
  const isInline = (node: JSONContent) => schema.nodes[node.type ?? '']?.isInline

  function keep(node: JSONContent, standsInText: boolean): JSONContent[] {
    const type = schema.nodes[node.type ?? '']
    const content = node.content?.flatMap((child) => keep(child, type?.inlineContent ?? standsInText))
    if (!type) return !standsInText && content?.some(isInline) ? [{ type: 'paragraph', content }] : (content ?? [])
    if (type.isText && typeof node.text !== 'string') return []

    const marks = node.marks?.filter((mark) => mark.type in schema.marks)
    return [{ ...node, ...(content && { content }), ...(marks && { marks }) }]
  }

  return { type: 'doc', content: note.content?.flatMap((block) => keep(block, false)) ?? [] }
}
