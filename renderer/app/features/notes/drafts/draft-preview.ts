import * as Y from 'yjs'
import { DEFAULT_LOCAL_NOTE_TITLE } from './draft-title.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'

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

/** Whether its user has written anything in it. */
export function hasWords({ doc, title }: LocalNoteDraft): boolean {
  return title.text !== DEFAULT_LOCAL_NOTE_TITLE || previewOf(Y.encodeStateAsUpdate(doc).toBase64()) !== ''
}

function textOf(node: unknown): string {
  if (node instanceof Y.XmlFragment) return node.toArray().map(textOf).join(' ')
  if (!(node instanceof Y.XmlText)) return ''
  return (node.toDelta() as { insert: unknown }[]).map(({ insert }) => (typeof insert === 'string' ? insert : '')).join('')
}
