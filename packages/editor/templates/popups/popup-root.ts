import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import '../../styles/editor.css'
import '../templates.css'

const POPUP_CLASS = 'editor-template-popup'

/** A modal dialog takes the pointer and the focus away from all that lies outside it. */
const getPopupHost = (element: Element) => element.closest('[role="dialog"], dialog') ?? document.body

export const isInPopup = (target: EventTarget | null) => target instanceof Element && target.closest(`.${POPUP_CLASS}`) !== null

export interface PopupRoot {
  element: HTMLElement
  draw: (content: ReactNode) => void
  close: () => void
}

/** A place to draw in, for a chip or a plugin, which stand outside every component. */
export function openPopupRoot(owner: Element): PopupRoot {
  const element = Object.assign(document.createElement('div'), { className: POPUP_CLASS })
  getPopupHost(owner).append(element)
  const root = createRoot(element)

  return {
    element,
    draw: (content) => root.render(content),
    close() {
      element.remove()
      // An editor is often destroyed in the middle of a render, when no root may be unmounted.
      queueMicrotask(() => root.unmount())
    }
  }
}
