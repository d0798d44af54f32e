/*
 * Defines the chip that refers to a formula by its id, along with the token it is written as in
 * text and HTML.
 */
import { Node } from '@tiptap/core'
import { INLINE_LEAF, readFrom, trimmedTextOf } from './inline-leaf.ts'

export const isFormulaId = (text: string) => /^[\w-]+$/.test(text)

export const formatFormulaToken = (id: string) => `<=formula:${id}>`

/**
 * The whole text must be one token: `<=formula:tax-1>` gives `tax-1`, while `<=formula:a b>` gives
 * null because of the space.
 */
export const parseFormulaToken = (text: string) => /^<=formula:([\w-]+)>$/.exec(text.trim())?.[1] ?? null

function formulaIdOf(element: HTMLElement): string | null {
  // A valid attribute wins over the element's text.
  const id = element.getAttribute('data-id') ?? ''
  return isFormulaId(id) ? id : parseFormulaToken(trimmedTextOf(element))
}

/** Stands for a formula that the host keeps. */
export const formula = Node.create({
  name: 'formula',
  ...INLINE_LEAF,
  addAttributes: () => ({ id: readFrom(formulaIdOf) }),
  parseHTML: () => [{ tag: 'span[data-type="formula"]', getAttrs: (element) => (formulaIdOf(element) ? {} : false) }],
  renderHTML: ({ node: { attrs } }) => ['span', { 'data-type': 'formula', 'data-id': attrs.id }, formatFormulaToken(attrs.id ?? '')],
  renderText: ({ node }) => formatFormulaToken(node.attrs.id ?? '')
})
