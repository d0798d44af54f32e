import type { JSONContent } from '@tiptap/core'
import { Fragment, type MarkType, type NodeType, type Schema } from '@tiptap/pm/model'
import { AbstractType, XmlElement, XmlText, type XmlFragment } from 'yjs'

/** A mark that may overlap itself is stored under its name and a hash. */
export const markNameOf = (storedName: string) => storedName.replace(/--[a-zA-Z0-9+/=]{8}$/, '')

/** Whether a node may have a child of this type at any place. */
function canHold(parent: NodeType, child: NodeType): boolean {
  const places = new Set([parent.contentMatch])
  for (const place of places) {
    if (place.matchType(child)) return true
    for (let edge = 0; edge < place.edgeCount; edge++) places.add(place.edge(edge).next)
  }
  return false
}

/** What can be drawn as text, on its own or in a list. Others may store whole objects, on which a browser fails. */
const isPlain = (value: unknown) => [value].flat().every((one) => one == null || ['string', 'number', 'boolean'].includes(typeof one))

/** Whether such a node or mark can be built from these attributes, and shown. */
function takes(type: NodeType | MarkType, attributes: object): boolean {
  // A colleague's caret can stand in such a value, where there is no place.
  if (Object.values(attributes).some((value) => value instanceof AbstractType)) return false
  try {
    return Object.values(type.create(attributes).attrs).every(isPlain)
  } catch {
    return false
  }
}

/**
 * Whether a shared note holds a node or a mark that the schema lacks, cannot build, or never allows where it stands. An editor bound
 * to it would delete these for everybody, with the block around them. Children that are only missing or out of order do not count:
 * two people who edit at once can leave those.
 */
export function hasForeignContent(parent: XmlFragment, schema: Schema, parentType = schema.topNodeType): boolean {
  const isForeignMark = ([name, attributes]: [string, object]) => {
    const type = schema.marks[markNameOf(name)]
    return !type || !parentType.allowsMarkType(type) || !takes(type, attributes)
  }

  return parent.toArray().some((child) => {
    if (child instanceof XmlElement) {
      const type = schema.nodes[child.nodeName]
      return !type || !canHold(parentType, type) || !takes(type, child.getAttributes()) || hasForeignContent(child, schema, type)
    }
    // Beside its blocks a note has no text, not even an empty one.
    if (!(child instanceof XmlText && parent instanceof XmlElement)) return true
    const runs: { insert: unknown; attributes?: object }[] = child.toDelta()
    return runs.some(
      ({ insert, attributes = {} }) =>
        typeof insert !== 'string' || !parentType.inlineContent || Object.entries(attributes).some(isForeignMark)
    )
  })
}

/** The same node or mark, without the attributes that its type does not take. */
function withKnownAttributes<Part extends { attrs?: Record<string, unknown> }>(part: Part, type: NodeType | MarkType): Part {
  const known = Object.entries(part.attrs ?? {}).filter(([name, value]) => takes(type, { [name]: value }))
  return { ...part, attrs: Object.fromEntries(known) }
}

/**
 * A note that the schema can show: foreign marks and attributes are dropped, and foreign nodes give way to what they hold. What stands
 * where it never may, such as a text in a table's row, gets the blocks that it lacks around it.
 */
export function keepKnownContent(note: JSONContent, schema: Schema): JSONContent {
  const typeOf = ({ type = '', text }: JSONContent) => (type === 'text' && typeof text !== 'string' ? undefined : schema.nodes[type])

  function keepNode(node: JSONContent, type: NodeType): JSONContent {
    const marks = node.marks?.flatMap((mark) => {
      const markType = schema.marks[mark.type]
      return markType ? [withKnownAttributes(mark, markType)] : []
    })
    const content = node.content && keep(node.content, type)
    // An empty list, say, gets an item: the editor fails on a list without any.
    const missing = content?.length === 0 && type.contentMatch.fillBefore(Fragment.empty, true)?.toJSON()
    return { ...withKnownAttributes(node, type), ...(content && { content: missing || content }), ...(marks && { marks }) }
  }

  function keep(nodes: JSONContent[], parent: NodeType): JSONContent[] {
    const kept: JSONContent[] = []
    /** The latest line that was made for loose words. More of them go on with it. */
    let line: JSONContent[] | undefined
    for (const node of nodes) {
      const type = typeOf(node)
      const wrapping = type && (canHold(parent, type) ? [] : parent.contentMatch.findWrapping(type))
      if (line && type?.isInline) line.push(keepNode(node, type))
      else if (type && wrapping) {
        const content = [keepNode(node, type)]
        kept.push(...wrapping.reduceRight((inner, { name }) => [{ type: name, content: inner }], content))
        line = type.isInline && wrapping.length > 0 ? content : undefined
      } else {
        kept.push(...keep(node.content ?? [], parent))
        line = undefined
      }
    }
    return kept
  }

  return { type: 'doc', content: keep(note.content ?? [], schema.topNodeType) }
}
