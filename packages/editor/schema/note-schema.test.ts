/*
 * Holds the list of extensions to the format in which notes are stored. A schema built from it
 * gives the names, defaults and specs of the types, and parsed HTML shows which attributes the
 * nodes read. The last case goes through the Markdown writer, which puts a notice where a block is
 * left out.
 */
import { generateJSON, getSchema, type Extensions, type JSONContent } from '@tiptap/core'
import { Emoji } from '@tiptap/extension-emoji'
import { Mathematics } from '@tiptap/extension-mathematics'
import { describe, expect, it, vi } from 'vitest'
import { noteContentToMarkdown } from './note-markdown.ts'
import { noteSchemaExtensions } from './note-schema.ts'

/**
 * A document holds blocks, so an inline node such as a citation arrives wrapped in a paragraph and
 * is taken out of it.
 */
const firstNodeOf = (html: string): JSONContent => {
  const block = generateJSON(html, noteSchemaExtensions).content[0]
  return block.type === 'paragraph' ? block.content[0] : block
}

describe('the schema of notes', () => {
  it('has every type that other clients store', () => {
    const { nodes, marks } = getSchema(noteSchemaExtensions)
    expect(Object.keys(nodes).sort().join(' ')).toBe(
      'blockMath blockquote bulletList citationRef codeBlock doc emoji hardBreak heading horizontalRule htmlBlock image imageUpload ' +
        'inlineMath listItem meetingBlock orderedList paragraph table tableCell tableHeader tableRow taskItem taskList text'
    )
    expect(Object.keys(marks).sort().join(' ')).toBe('bold code highlight italic link strike subscript superscript textStyle underline')
    expect(nodes.imageUpload!.create().attrs).toEqual({ accept: 'image/*', limit: 3, maxSize: 5_242_880 })
  })

  it("stores emoji and formulas as the framework's own nodes do", () => {
    const names = ['emoji', 'inlineMath', 'blockMath']
    const formsIn = (extensions: Extensions) =>
      names.map((name) => {
        const { attrs, group, inline, atom, selectable, parseDOM } = getSchema(extensions).nodes[name]!.spec
        // Of the parse rules only the tags are compared. Functions equal only themselves, so two
        // rules that do the same would still differ.
        return { attrs, group, inline, atom, selectable, tags: parseDOM?.map(({ tag }) => tag) }
      })
    // The three own nodes leave the list before the library's come in, as a schema holds one node
    // to a name. Mathematics brings both kinds of formula.
    const theirs = [...noteSchemaExtensions.filter(({ name }) => !names.includes(name)), Emoji.configure({ emojis: [] }), Mathematics]
    expect(formsIn(noteSchemaExtensions)).toEqual(formsIn(theirs))
  })

  // A clip start of 0 stays, while an empty clip end becomes null. The ü is two bytes in UTF-8, so
  // a decoder that made a letter of each byte would fail.
  it.each([
    ['<span data-type="citation-ref"></span>', { citationNumber: 0 }],
    [
      '<div data-type="meeting-block" data-meeting-id="m" data-clip-start="0" data-clip-end=""></div>',
      { meetingId: 'm', clipStart: 0, clipEnd: null }
    ],
    ['<div data-type="html-block" data-html-b64="PGI+w7w8L2I+" data-height="-5"></div>', { html: '<b>ü</b>', height: 360 }],
    ['<div data-type="html-block" data-height="abc"></div>', { html: '', height: 360 }]
  ])('reads %s', (html, attrs) => {
    expect(firstNodeOf(html).attrs).toEqual(attrs)
  })

  it('keeps an HTML block that cannot be decoded', () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(firstNodeOf('<div data-type="html-block" data-html-b64="%%%"></div>').attrs?.html).toBe('%%%')
    expect(logged).toHaveBeenCalledWith('[HtmlBlock] failed to decode data-html-b64 payload (3 chars); preserving raw value')
    logged.mockRestore()
  })

  it('says in Markdown what it leaves out', () => {
    const content = [
      { type: 'meetingBlock' },
      { type: 'htmlBlock' },
      { type: 'imageUpload' },
      { type: 'paragraph', content: [{ type: 'citationRef' }] }
    ]
    expect(noteContentToMarkdown({ type: 'doc', content }).split(/\n+/)).toEqual([
      '> [Meeting block omitted from Markdown export]',
      '> [HTML block omitted from Markdown export]',
      '> [Image upload omitted from Markdown export]',
      '[?]'
    ])
  })
})
