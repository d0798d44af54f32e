/*
 * Defines a mention node that writes its reference twice, percent-encoded in `data-ref` and plain
 * in the span's text, where parsing looks if the attribute is missing or empty.
 */
import { Node } from '@tiptap/core'
import { INLINE_LEAF, readFrom, trimmedTextOf } from './inline-leaf.ts'

export const formatMentionToken = (reference: string) => `<@user:${reference}>`

function referenceOf(element: HTMLElement): string | null {
  const encoded = element.getAttribute('data-ref')
  if (!encoded) return /^<@user:(.+)>$/.exec(trimmedTextOf(element))?.[1] ?? null
  try {
    return decodeURIComponent(encoded)
  } catch {
    // A broken escape such as `%E0` makes `decodeURIComponent` throw; the raw attribute then
    // serves as the reference.
    return encoded
  }
}

export const slackMention = Node.create({
  name: 'slackMention',
  ...INLINE_LEAF,
  addAttributes: () => ({ ref: readFrom(referenceOf) }),
  parseHTML: () => [{ tag: 'span[data-type="slack-mention"]' }],
  renderHTML({ node }) {
    const reference: string = node.attrs.ref ?? ''
    return ['span', { 'data-type': 'slack-mention', 'data-ref': encodeURIComponent(reference) }, formatMentionToken(reference)]
  }
})
