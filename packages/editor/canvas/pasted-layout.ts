import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** What stands in a line or column of its own in a note, too. */
const BLOCK = /^(DIV|P|H\d|[OU]L|LI|FORM|TABLE|TBODY|T[DHR])$/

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
  if (/data-pm-slice|^(<meta[^>]*>)*<t[bdhr]/i.test(html)) return html
  // Outside of any block, the editor drops the blanks between links.
  const page = document.implementation.createHTMLDocument().createElement('div')
  page.innerHTML = html
  // The editor ends a line there, and the browser leaves it in a paragraph.
  const lineEnd = () => page.ownerDocument.createElement('output')
  for (const element of page.querySelectorAll<HTMLElement>('[style*="display:" i]')) {
    if (element.closest('pre')) continue
    const { display, flexDirection } = element.style
    if (/flex|grid/.test(display)) {
      const [, ...next] = [...element.childNodes].filter(({ textContent }) => textContent?.trim())
      for (const part of next) if (!BLOCK.test(part.nodeName)) part.before(flexDirection.startsWith('column') ? lineEnd() : ' ')
    }
    const isLine = /^(block|flex|grid)/.test(display) && !/flex|grid/.test(element.parentElement!.style.display)
    if (isLine && !BLOCK.test(element.nodeName)) {
      element.before(lineEnd())
      element.after(lineEnd())
    }
  }
  return page.outerHTML
}
