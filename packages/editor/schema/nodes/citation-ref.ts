/*
 * An inline node without content that keeps its number in a data attribute and becomes a bracketed
 * number in Markdown.
 */
import { mergeAttributes, Node } from '@tiptap/core'

/** Points at a numbered source of a generated summary or preparation. */
export const citationRef = Node.create({
  name: 'citationRef',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    citationNumber: {
      default: null,
      // A missing or unreadable number becomes 0, not null, so it is exported as "[0]"; "[?]"
      // appears only for null.
      parseHTML: (element) => Number.parseInt(element.getAttribute('data-citation-number') ?? '', 10) || 0,
      renderHTML: ({ citationNumber }) => ({ 'data-citation-number': citationNumber })
    }
  }),

  parseHTML: () => [{ tag: 'span[data-type="citation-ref"]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes({ 'data-type': 'citation-ref' }, HTMLAttributes)],
  renderMarkdown: (node) => `[${node.attrs?.citationNumber ?? '?'}]`
})
