/*
 * A block without content that stores a meeting's id and two optional clip bounds, all kept in
 * data attributes of an otherwise empty element.
 */
import { mergeAttributes, Node, type Attribute } from '@tiptap/core'
import { omittedFromMarkdown } from './omitted-from-markdown.ts'

/**
 * Builds the attribute for one end of a clip, with null for an end that is not set.
 */
const clipBound = (name: string, htmlName: string): Attribute => ({
  default: null,
  parseHTML(element) {
    const text = element.getAttribute(htmlName)
    // The check is on the text, so "0" passes and a clip may start at 0.
    return text ? Number(text) : null
  },
  // Compares with null for the same reason: 0 is written out, while an unset bound leaves no
  // attribute.
  renderHTML: (attributes) => (attributes[name] == null ? {} : { [htmlName]: String(attributes[name]) })
})

/** Refers to a meeting, or to a clip of it. */
export const meetingBlock = Node.create({
  name: 'meetingBlock',
  group: 'block',
  atom: true,
  draggable: true,
  selectable: true,

  addAttributes: () => ({
    meetingId: {
      default: null,
      parseHTML: (element) => element.getAttribute('data-meeting-id'),
      renderHTML: ({ meetingId }) => ({ 'data-meeting-id': meetingId })
    },
    clipStart: clipBound('clipStart', 'data-clip-start'),
    clipEnd: clipBound('clipEnd', 'data-clip-end')
  }),

  parseHTML: () => [{ tag: 'div[data-type="meeting-block"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', mergeAttributes({ 'data-type': 'meeting-block' }, HTMLAttributes)],
  renderMarkdown: omittedFromMarkdown('Meeting block')
})
