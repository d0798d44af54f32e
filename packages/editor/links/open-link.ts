import { Plugin } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'
import { openAddress } from './link-address.ts'

/** Whether a link leads to a place in its own page, as "#part-2" does. To the browser, that is another page of the app. */
function staysInPage(url: string): boolean {
  if (!URL.canParse(url, location.href)) return false
  const { origin, pathname } = new URL(url, location.href)
  return origin === location.origin && pathname === location.pathname
}

/** Opens a link of a note in the browser. One that stays in the page leads nowhere. */
export function openLink(url: string): void {
  if (!staysInPage(url)) openAddress(url)
}

/** While a note can't be edited, the browser follows its links by itself. */
export const keepLinksInPage = Extension.create({
  name: 'keepLinksInPage',
  addProseMirrorPlugins() {
    const click = (_: unknown, event: MouseEvent) => {
      const link = event.target instanceof Element && event.target.closest('a')
      if (this.editor.isEditable || !link || !staysInPage(link.href)) return false
      event.preventDefault()
      return true
    }
    return [new Plugin({ props: { handleDOMEvents: { click, auxclick: click } } })]
  }
})
