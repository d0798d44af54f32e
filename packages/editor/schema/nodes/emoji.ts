import { mergeAttributes, Node } from '@tiptap/core'

/**
 * An emoji, stored by its name in the form of the framework's emoji node.
 * That node comes in one module with the whole emoji list, which no note should have to wait for.
 */
export const emoji = Node.create({
  name: 'emoji',
  group: 'inline',
  inline: true,
  selectable: false,

  addAttributes: () => ({
    name: { default: null, parseHTML: (element) => element.dataset.name, renderHTML: ({ name }) => ({ 'data-name': name }) }
  }),

  parseHTML: () => [{ tag: 'span[data-type="emoji"]' }],
  renderHTML: ({ node, HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { 'data-type': 'emoji' }), `:${node.attrs.name}:`],
  renderText: ({ node }) => `:${node.attrs.name}:`,
  renderMarkdown: (node) => (node.attrs?.name ? `:${node.attrs.name}:` : '')
})
