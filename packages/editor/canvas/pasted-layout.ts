import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** What stands in a line or column of its own in a note, too. */
const BLOCK = /^(DIV|P|H\d|[OU]L|LI|FORM|IMG|TABLE|TBODY|T[DHR])$/

/** What goes on in one line, whatever is in it: headings, and the buttons, names and formulas of a sentence. */
const LINE = 'h1, h2, h3, h4, h5, h6, [style*="display: inline-"]'

/** Where one word ends and the next begins. "$" and "99" are one, as "70" and "%" are. */
const TWO_WORDS = /[^\s\p{Sc}\p{So}\p{Ps}@#]\uFFFF[^\s\p{So}\p{Pe}%,.:;!?/*]/u

/**
 * Keeps pasted words apart that stood in lines or columns of their own. Browsers copy the layout of a page as styles, of which the editor
 * knows none: it would join a figure and its label.
 */
export const pastedLayout = Extension.create({
  name: 'pastedLayout',
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML } })]
})

function transformPastedHTML(html: string): string {
  // A note's own words need no help, and parts of a table get one from the editor.
  if (/data-pm-slice|^(\s*<[!m][^>]*>)*\s*<(t[bdfhr]|ca|col)/i.test(html)) return html
  // Outside of any block, the editor drops the blanks between links.
  const page = document.implementation.createHTMLDocument().createElement('div')
  page.innerHTML = html
  for (const element of page.querySelectorAll<HTMLElement>('[style*="display:" i]')) {
    const { parentElement, previousSibling, nextSibling, style } = element
    if (element.closest('pre, code')) continue
    if (/flex|grid/.test(style.display)) keepApart([...element.childNodes])
    const isLine = /^(block|flex|grid)/.test(style.display) && !/left|right|absolute|fixed/.test(style.float + style.position)
    if (!isLine || BLOCK.test(element.nodeName) || /flex|grid/.test(parentElement!.style.display)) continue
    if (parentElement!.closest(LINE)) keepApart([previousSibling, element, nextSibling])
    else {
      // The editor ends a line at such an element, and the browser leaves it in a paragraph.
      if (previousSibling?.nodeName !== 'BR') element.before(page.ownerDocument.createElement('output'))
      element.after(page.ownerDocument.createElement('output'))
      if (nextSibling instanceof Text) nextSibling.data = nextSibling.data.trimStart()
    }
  }
  return page.outerHTML
}

/** Puts a blank between two words, but none before the comma that follows a name. */
function keepApart(parts: (ChildNode | null)[]): void {
  let before = ''
  for (const part of parts) {
    const text = part?.textContent
    if (!part || !text?.trim()) continue
    if (!BLOCK.test(part.nodeName) && TWO_WORDS.test(`${before}\uFFFF${text}`)) part.before(' ')
    before = text
  }
}
