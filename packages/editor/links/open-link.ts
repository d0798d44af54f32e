import type { Editor } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'
import { positionOfPlace } from '../document/anchor-link.ts'
import { openAddress } from './link-address.ts'

/** The place that a link names within its own page, as "#part-2" does. A pasted link has the page's whole address before that. */
function placeInPage(url: string): string | undefined {
  if (!URL.canParse(url, location.href)) return undefined
  const { origin, pathname, hash } = new URL(url, location.href)
  return origin === location.origin && pathname === location.pathname ? decoded(hash.slice(1)) : undefined
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // Anybody may have written "#100%" into the note.
    return text
  }
}

/** Opens a link of a note in the browser. One to a place in its page leads there within the note, or nowhere. */
export function openLink(editor: Editor, url: string): void {
  const place = placeInPage(url)
  if (place === undefined) return void openAddress(url)
  const position = positionOfPlace(editor, place)
  if (position === undefined) return
  // The command would wait for the next frame, and its focus end the scrolling.
  editor.view.focus()
  editor.commands.setTextSelection(position + 1)
  const block = editor.view.nodeDOM(position)
  if (block instanceof Element) block.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

/** While a note can't be edited, the browser follows its links by itself. To it, a place in the page is another page of the app. */
export const linksToPlaces = Extension.create({
  name: 'linksToPlaces',
  addProseMirrorPlugins() {
    const click = (_: unknown, event: MouseEvent) => {
      const link = event.target instanceof Element && event.target.closest('a')
      if (this.editor.isEditable || !link || placeInPage(link.href) === undefined) return false
      event.preventDefault()
      openLink(this.editor, link.href)
      return true
    }
    return [new Plugin({ props: { handleDOMEvents: { click, auxclick: click } } })]
  }
})
