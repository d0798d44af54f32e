import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** These have lines and columns of their own in a note, too. */
const BLOCK = /^(DIV|P|H\d|[OU]L|LI|FORM|IMG|BR|TABLE|TBODY|T[DHR])$/

/** Inside of what goes on in one line: headings, and the buttons, names and formulas of a sentence. */
const IN_LINE = ':is(h1, h2, h3, h4, h5, h6, [style*="display: inline-"], [style*="display:inline-"]) *'

/** The room between columns, and around one. */
const GAP = /gap: [^;]*[1-9]|: (inline-)?grid|: (column|space-)/
const ROOM = /(margin|padding)[^:]*: [^;]*[1-9a]/

/** Where no blank belongs in spite of the room: at the beginning, and as in "$99/month", "70%" and "Ada, Tom". */
const SEAMLESS = /(^|\p{Sc})\uFFFF|\uFFFF[%/,.:;!?)]/u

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
    if (element.matches('pre, pre *, code, code *')) continue
    if (/flex|grid/.test(style.display)) {
      const columns = [...element.childNodes] as HTMLElement[]
      const haveRoom = GAP.test(style.cssText) || columns.some((column) => ROOM.test(column.style?.cssText))
      // Without any, bare text goes on with the word beside it, as the rest of a name does behind the part that was searched for.
      if (haveRoom || (style.display === 'flex' && columns.every((column) => column.style))) keepApart(columns)
    }
    const isLine = /^(block|flex|grid)/.test(style.display) && !/left|right|absolute|fixed/.test(style.float + style.position)
    if (!isLine || BLOCK.test(element.nodeName) || /flex|grid/.test(parentElement!.style.display)) continue
    if (element.matches(IN_LINE)) keepApart([previousSibling, element, nextSibling])
    else {
      // The editor ends a line at such an element, and the browser leaves it in a paragraph.
      if (previousSibling?.nodeName !== 'BR') element.before(page.ownerDocument.createElement('output'))
      else if (!element.textContent) continue
      element.after(page.ownerDocument.createElement('output'))
      if (nextSibling instanceof Text) nextSibling.data = nextSibling.data.trimStart()
    }
  }
  return page.outerHTML
}

/** Puts blanks between them. */
function keepApart(parts: (ChildNode | null)[]): void {
  let before = ''
  for (const part of parts) {
    const text = part?.textContent?.trim()
    if (!part || !text) continue
    if (!BLOCK.test(part.nodeName) && !SEAMLESS.test(`${before}\uFFFF${text}`)) part.before(' ')
    before = text
  }
}
