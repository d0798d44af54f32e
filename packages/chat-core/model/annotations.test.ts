/*
 * Checks two paths through the annotation code: a raw value that is parsed and then headed, and
 * the data parts of a message that end up in the content sent for it. The inputs are untyped on
 * purpose of the parser's contract, which takes unknown values.
 */
import { expect, test } from 'vitest'
import { getChatAnnotationHeading, type ChatAnnotationLabels } from './annotation-texts.ts'
import { parseChatAnnotationTarget, withAnnotationContentParts } from './annotations.ts'

/**
 * The cast lets the labels stay partial; a case that needs another element kind has to add its
 * label here first.
 */
const labels = {
  selectedText: 'Selection',
  page: (page) => `Page ${page}`,
  elementKinds: { heading: 'Heading', element: 'Element' }
} as ChatAnnotationLabels
/**
 * One path serves every selector type, since neither parsing nor heading looks at the file's
 * extension.
 */
const inFile = (selector: object) => ({ kind: 'output_file', path: '/r/a.xlsx', selector })
/**
 * The optional ids are left out except for the section, so these cases also show that a target
 * parses without them.
 */
const widget = { kind: 'widget_part', template_id: 't', version: 1, excerpt: '', part: 'list_item', section_id: 'risks' }

test.each([
  [{ kind: 'chat_message', excerpt: '' }, 'Selection'],
  [widget, 'List item · risks'],
  [{ ...widget, part: 'footer' }, null],
  [inFile({ type: 'whole_file' }), 'a.xlsx'],
  [inFile({ type: 'cells', cell_range: 'A1', sheet: 'Q1' }), 'a.xlsx · Q1!A1'],
  [inFile({ type: 'cells', cell_range: 'A1', sheet: '' }), 'a.xlsx · A1'],
  [inFile({ type: 'cells', cell_range: 'A1', sheet: 1 }), null],
  [inFile({ type: 'pdf_text', page: 2, excerpt: '' }), 'a.xlsx · Page 2'],
  [inFile({ type: 'element', css_path: 'body > h2.title', excerpt: '' }), 'a.xlsx · Heading'],
  [inFile({ type: 'element', css_path: 'h1 > #top', excerpt: '' }), 'a.xlsx · Element'],
  [inFile({ type: 'text_quote' }), null]
])('the target %j is headed %s', (value, heading) => {
  const target = parseChatAnnotationTarget(value)
  // A rejected target stays null through the `&&`, so null in the table means that parsing failed.
  expect(target && getChatAnnotationHeading(target, labels)).toBe(heading)
})

test('valid annotations go out behind the text, with their comment unless it is blank', () => {
  const target = inFile({ type: 'whole_file' })
  const annotations = [
    { target: { kind: 'chat_message', excerpt: 'This' }, comment: ' ' },
    { target, comment: ' Why? ' },
    { target, comment: 3 }
  ]
  // The blank comment is dropped but its annotation stays, whereas the numeric comment makes the
  // whole third part invalid.
  const parts = annotations.map((data) => ({ type: 'data-annotation', data }))
  expect(withAnnotationContentParts([{ role: 'user', content: 'hi' }], { parts })[0]?.content).toEqual([
    { type: 'text', text: 'hi' },
    { type: 'annotation', excerpt: 'This' },
    { type: 'annotation', target, comment: ' Why? ' }
  ])
})
