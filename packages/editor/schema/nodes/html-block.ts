/*
 * A block that holds HTML as an attribute instead of as child nodes. The source travels through
 * the document's own HTML as Base64 of its UTF-8 bytes, so it is never parsed as part of the note,
 * and is decoded again on the way in.
 */
import { mergeAttributes, Node } from '@tiptap/core'
import { omittedFromMarkdown } from './omitted-from-markdown.ts'

const DEFAULT_HEIGHT = 360

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    htmlBlock: { setHtmlBlock: (attributes: { html?: string; height?: number }) => ReturnType }
  }
  interface Storage {
    htmlBlock: { hasNodeView: boolean }
  }
}

/**
 * btoa throws on characters above 255, so the text is first turned into bytes, one character for
 * each: "é" becomes two bytes and then "w6k=".
 */
const encodeHtml = (html: string) => btoa(Array.from(new TextEncoder().encode(html), (byte) => String.fromCharCode(byte)).join(''))

/**
 * Reverses encodeHtml. If atob rejects the value, the raw text is kept as the HTML, and the next
 * rendering encodes that.
 */
function decodeHtml(encoded: string): string {
  try {
    return new TextDecoder().decode(Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0)))
  } catch {
    console.error(`[HtmlBlock] failed to decode data-html-b64 payload (${encoded.length} chars); preserving raw value`)
    return encoded
  }
}

/** Carries raw HTML. The editor keeps it and never shows it. */
export const htmlBlock = Node.create({
  name: 'htmlBlock',
  group: 'block',
  atom: true,
  draggable: true,
  selectable: true,

  addStorage: () => ({ hasNodeView: false }),

  addAttributes: () => ({
    html: {
      default: '',
      parseHTML: (element) => decodeHtml(element.getAttribute('data-html-b64') ?? ''),
      renderHTML: ({ html }) => ({ 'data-html-b64': encodeHtml(html ?? '') })
    },
    height: {
      default: DEFAULT_HEIGHT,
      parseHTML(element) {
        const height = Number(element.getAttribute('data-height'))
        // A missing attribute gives 0 and a word gives NaN; these, negative and infinite heights
        // all fall back to 360.
        return Number.isFinite(height) && height > 0 ? height : DEFAULT_HEIGHT
      },
      renderHTML: ({ height }) => ({ 'data-height': String(height) })
    }
  }),

  parseHTML: () => [{ tag: 'div[data-type="html-block"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', mergeAttributes({ 'data-type': 'html-block' }, HTMLAttributes), 'HTML block'],
  renderMarkdown: omittedFromMarkdown('HTML block'),

  addCommands() {
    return {
      setHtmlBlock:
        (attrs) =>
        ({ commands }) =>
          commands.insertContent({ type: this.name, attrs })
    }
  }
})
