import type { Editor } from '@tiptap/core'

/** For a toolbar or menu that is drawn elsewhere in the page: says whose it is, since a page can hold several editors. */
export const belongingTo = (editor: Editor | null) => ({ 'data-editor': editor?.instanceId })

/** Whether the focus is in this editor's document, or in one of its own toolbars and menus. */
export function hasFocusWithin({ view, instanceId }: Editor): boolean {
  const focused = view.dom.ownerDocument.activeElement
  return view.dom.contains(focused) || Boolean(focused?.closest(`[data-editor="${instanceId}"]`))
}

/** Escape in a toolbar's popup closes only that, and goes back to the selected text. */
export const escapeToEditor = (editor: Editor | null) => (event: KeyboardEvent) => {
  event.stopPropagation()
  editor?.commands.focus()
}
