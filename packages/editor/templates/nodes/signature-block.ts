import { mergeAttributes, Node } from '@tiptap/core'

const CLASS = 'kiroa-signature-container'
const MARKER = 'data-kiroa-signature'

/** Holds the sender's signature, so that a host finds it again in the mail. */
export const signatureBlock = Node.create({
  name: 'signatureBlock',
  group: 'block',
  content: 'block+',

  addAttributes: () => ({
    class: { default: CLASS, parseHTML: (element) => element.getAttribute('class') },
    [MARKER]: { default: 'true', parseHTML: (element) => element.getAttribute(MARKER) }
  }),
  parseHTML: () => [{ tag: `div.${CLASS}[${MARKER}="true"]` }],
  renderHTML: ({ HTMLAttributes }) => ['div', mergeAttributes({ class: CLASS, [MARKER]: 'true' }, HTMLAttributes), 0]
})
