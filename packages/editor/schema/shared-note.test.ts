// @vitest-environment node
import { getSchema } from '@tiptap/core'
import { describe, expect, it } from 'vitest'
import * as Y from 'yjs'
import { hasForeignContent } from './foreign-content.ts'
import {
  NOTE_FRAGMENT,
  noteContentFromMarkdown,
  noteContentToMarkdown,
  noteContentToText,
  readNoteContent,
  writeNoteContent
} from './index.ts'
import { noteSchemaExtensions } from './note-schema.ts'

/**
 * Several spots could be misread: the two dollar signs as a formula, rows[0] as a citation, and
 * the two lists, parted by an empty line, as one.
 */
const summary = `## Next steps

- Ada sends the **quote** for $5 or $6 a seat [1][12]
- Read \`rows[0]\`

- [x] Book the demo [2]`

describe('a shared note, without a page', () => {
  it('takes a summary with citations and gives it back', () => {
    const ydoc = new Y.Doc()
    writeNoteContent(ydoc, noteContentFromMarkdown('An earlier summary'))
    writeNoteContent(ydoc, noteContentFromMarkdown(summary))

    const stored = ydoc.getXmlFragment(NOTE_FRAGMENT).toJSON()
    // Split at its numbers, "a seat [1][12]" gives "a seat ", 1, "", 12 and "". Odd places become
    // citations, and empty pieces are dropped.
    expect(Array.from(stored.matchAll(/citationNumber="(\d+)"/g), (match) => match[1])).toEqual(['1', '12', '2'])
    const content = readNoteContent(ydoc)
    expect(content.content?.[0]?.attrs).toEqual({ level: 2, id: expect.any(String) })
    expect(noteContentToMarkdown(content)).toBe(summary)
    // A citation adds no words. The space before it stays within the text, and goes only at the
    // very end, where the result is trimmed.
    expect(noteContentToText(content)).toBe('Next steps\nAda sends the quote for $5 or $6 a seat \nRead rows[0]\nBook the demo')
  })

  it('takes a summary with pictures, and links to those that stand within a line', () => {
    const ydoc = new Y.Doc()
    // With a "!" before it this is a picture, without one a link to it. Only the last of the three
    // stands between lines and stays a picture.
    const ofChart = '[Chart](https://x.test/a.png)'
    writeNoteContent(ydoc, noteContentFromMarkdown(`See !${ofChart} here\n\n- !${ofChart}\n\n!${ofChart}`))
    expect(noteContentToMarkdown(readNoteContent(ydoc))).toBe(`See ${ofChart} here\n\n- ${ofChart}\n\n!${ofChart}`)
  })

  it('refuses content that an editor would delete', () => {
    const ydoc = new Y.Doc()
    // An unknown type fails as the nodes are built. Loose text is built but fails the check, since
    // a document holds blocks. Both come before the first write, so the note stays empty.
    expect(() => writeNoteContent(ydoc, { type: 'doc', content: [{ type: 'callout' }] })).toThrow('callout')
    expect(() => writeNoteContent(ydoc, { type: 'doc', content: [{ type: 'text', text: 'loose' }] })).toThrow('Invalid content')
    expect(noteContentToText(readNoteContent(ydoc))).toBe('')
  })

  // An object whose toString is no function throws as soon as it is made a string, as does an
  // array that holds one.
  it.each<[string, string, unknown]>([
    ['tableCell', 'colwidth', ['x']],
    ['tableHeader', 'colwidth', [-1]],
    ['heading', 'textAlign', { toString: 1 }],
    ['paragraph', 'id', ['x', { toString: 1 }]],
    ['link', 'href', { toString: 1 }]
  ])('is foreign with a %s whose %s is %j, and keeps its words', (name, attribute, value) => {
    const ydoc = new Y.Doc()
    writeNoteContent(ydoc, noteContentFromMarkdown('# Budget\n\n| approved |\n| - |\n| today |'))
    const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
    const isForeign = () => hasForeignContent(note, getSchema(noteSchemaExtensions))
    expect(isForeign()).toBe(false)

    const parts = Array.from(note.createTreeWalker(() => true) as Iterable<Y.XmlElement | Y.XmlText>)
    for (const part of parts) {
      if (part instanceof Y.XmlElement && part.nodeName === name) part.setAttribute(attribute, value as string)
      if (part instanceof Y.XmlText && name === 'link') part.format(0, 3, { link: { [attribute]: value } })
    }
    expect(isForeign()).toBe(true)
    expect(noteContentToText(readNoteContent(ydoc))).toBe('Budget\napproved\ntoday')
  })

  // The third value is what the note shows below its list. Only the loose text has one: directly
  // in the note it becomes a paragraph, whereas maps and numbers are passed over.
  it.each<[string, (ydoc: Y.Doc) => void, string?]>([
    ['a text', (ydoc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new Y.XmlText('Loose')]), '\n\nLoose'],
    ['an empty text', (ydoc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new Y.XmlText()])],
    ['a map', (ydoc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new Y.Map() as never])],
    ['a map within a block', (ydoc) => (ydoc.getXmlFragment(NOTE_FRAGMENT).get(0) as Y.XmlElement).push([new Y.Map() as never])],
    [
      'a number',
      (ydoc) => {
        // The number comes in through an update: another document holds an array under the same
        // name, and merging joins the two into one list.
        const other = new Y.Doc()
        other.getArray(NOTE_FRAGMENT).push([5])
        Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other))
      }
    ]
  ])('is foreign with %s among its blocks, and keeps all others as they are', (_, add, shownBelow = '') => {
    const ydoc = new Y.Doc()
    writeNoteContent(ydoc, noteContentFromMarkdown('# Budget\n\n- **approved**'))
    add(ydoc)
    expect(hasForeignContent(ydoc.getXmlFragment(NOTE_FRAGMENT), getSchema(noteSchemaExtensions))).toBe(true)
    expect(noteContentToMarkdown(readNoteContent(ydoc))).toBe(`# Budget\n\n- **approved**${shownBelow}`)
  })

  it('reads the text of another schema and changes nothing', () => {
    const ydoc = new Y.Doc()
    const callout = new Y.XmlElement('callout')
    const text = new Y.XmlText()
    text.insert(0, 'Budget is approved', { inlineThread: { id: 't' }, bold: {} })
    callout.insert(0, [text, new Y.XmlElement('variable')])
    ydoc.getXmlFragment(NOTE_FRAGMENT).insert(0, [callout])
    const before = Y.encodeStateAsUpdate(ydoc)

    expect(noteContentToMarkdown(readNoteContent(ydoc))).toBe('**Budget is approved**')
    expect(Y.encodeStateAsUpdate(ydoc)).toEqual(before)
  })
})
