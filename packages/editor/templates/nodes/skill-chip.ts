/*
 * Defines an inline node that writes its id and label to data attributes of an empty span and
 * reads both back from there.
 */
import { Node } from '@tiptap/core'
import { INLINE_LEAF, readFrom } from './inline-leaf.ts'

export const skillChip = Node.create({
  name: 'skillChip',
  ...INLINE_LEAF,
  addAttributes: () => ({ id: readFrom(({ dataset }) => dataset.id), label: readFrom(({ dataset }) => dataset.label) }),
  parseHTML: () => [{ tag: 'span[data-type="skill-chip"]' }],
  renderHTML: ({ node: { attrs } }) => ['span', { 'data-type': 'skill-chip', 'data-id': attrs.id, 'data-label': attrs.label }]
})
