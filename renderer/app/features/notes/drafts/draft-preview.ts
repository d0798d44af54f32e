import * as Y from 'yjs'

const PREVIEW_LENGTH = 200

/** The first words of a stored document. Of a damaged one there are none. */
export function previewOf(yjsStateBase64: string): string {
  const doc = new Y.Doc()
  try {
    Y.applyUpdate(doc, Uint8Array.fromBase64(yjsStateBase64))
    const texts = [...doc.share.keys()].map((name) => textOf(doc.getXmlFragment(name)))
    return texts.join(' ').replaceAll(/\s+/g, ' ').trim().slice(0, PREVIEW_LENGTH)
  } catch {
    return ''
  } finally {
    doc.destroy()
  }
}

function textOf(node: unknown): string {
  if (node instanceof Y.XmlFragment) return node.toArray().map(textOf).join(' ')
  if (!(node instanceof Y.XmlText)) return ''
  return (node.toDelta() as { insert: unknown }[]).map(({ insert }) => (typeof insert === 'string' ? insert : '')).join('')
}
