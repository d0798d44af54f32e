import type { JSONContent } from '@tiptap/core'
import type { NodeType, Schema } from '@tiptap/pm/model'
import { XmlElement, XmlText, type XmlFragment } from 'yjs'

/** A mark that may overlap itself is stored under its name and a hash. */
const markNameOf = (storedName: string) => storedName.replace(/--[a-zA-Z0-9+/=]{8}$/, '')

/** Whether a node may have a child of this type at any place. */
function canHold(parent: NodeType, child: NodeType): boolean {
  const places = new Set([parent.contentMatch])
  for (const place of places) {
    if (place.matchType(child)) return true
    for (let edge = 0; edge < place.edgeCount; edge++) places.add(place.edge(edge).next)
  }
  return false
}

/**
 * Whether a shared note holds a node or a mark that the schema lacks, or never allows where it stands. An editor bound to it would
 * delete these for everybody, with the block around them. Children that are only missing or out of order do not count: two people
 * who edit at once can leave those.
 */
export function hasForeignContent(parent: XmlFragment, schema: Schema, parentType = schema.topNodeType): boolean {
  const isForeignMark = (name: string) => {
    const type = schema.marks[markNameOf(name)]
    return !type || !parentType.allowsMarkType(type)
  }

  return parent.toArray().some((child) => {
    if (child instanceof XmlElement) {
      const type = schema.nodes[child.nodeName]
      return !type || !canHold(parentType, type) || hasForeignContent(child, schema, type)
    }
    if (!(child instanceof XmlText)) return true
    const runs: { insert: unknown; attributes?: object }[] = child.toDelta()
    return runs.some(
      ({ insert, attributes = {} }) =>
        typeof insert !== 'string' || !parentType.inlineContent || Object.keys(attributes).some(isForeignMark)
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
