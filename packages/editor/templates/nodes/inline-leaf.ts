import type { Attribute } from '@tiptap/core'
import '../templates.css'

/** What every chip is: selected and deleted as a whole. */
export const INLINE_LEAF = { group: 'inline', inline: true, atom: true, selectable: true }

/** An attribute that its node writes itself. */
export const readFrom = (parseHTML: (element: HTMLElement) => unknown): Attribute => ({ default: null, parseHTML, renderHTML: () => ({}) })

export const trimmedTextOf = (element: HTMLElement) => element.textContent.trim()
