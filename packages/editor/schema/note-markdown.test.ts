/*
 * Puts notes at the edge of what Markdown can say through the writer. Each note is built as plain
 * data, and most are checked by the string that comes out. An empty last item goes back through
 * the reader instead, since what counts is how its marker is read.
 */
import { expect, it } from 'vitest'
import { noteContentFromMarkdown, noteContentToMarkdown } from './note-markdown.ts'
import type { NoteContent } from './shared-note.ts'

it.each([
  ['orderedList', 'listItem'],
  ['bulletList', 'listItem'],
  ['taskList', 'taskItem']
])('keeps an empty last item of a %s', (type, item) => {
  const paragraphs: NoteContent[] = [{ type: 'paragraph', content: [{ type: 'text', text: 'Send deck' }] }, { type: 'paragraph' }]
  const list = { type, content: paragraphs.map((paragraph) => ({ type: item, content: [paragraph] })) }
  // The writer trims the end, yet leaves one space behind a bare "2." or "- [ ]", as the reader
  // needs it to find an item there.
  const read = noteContentFromMarkdown(noteContentToMarkdown({ type: 'doc', content: [list] }))
  expect(read.content).toMatchObject([{ type, content: [{}, { type: item, content: [{ type: 'paragraph' }] }] }])
})

it('ends with the last word', () => {
  const content = [{ type: 'paragraph', content: [{ type: 'text', text: 'Budget is open ' }] }]
  expect(noteContentToMarkdown({ type: 'doc', content })).toBe('Budget is open')
})

it('writes the words of tables within tables, however many there are', () => {
  let block: NoteContent = { type: 'paragraph', content: [{ type: 'text', text: 'Innermost' }] }
  // Four tables stay, those with 0 to 3 others around them. The 26 within give way to what their
  // cells hold.
  for (let depth = 0; depth < 30; depth++) {
    block = { type: 'table', content: [{ type: 'tableRow', content: [{ type: 'tableCell', content: [block] }] }] }
  }
  expect(noteContentToMarkdown({ type: 'doc', content: [block] })).toContain('Innermost')
})

it('marks headings and lists, whatever number a colleague’s program has given them', () => {
  const words = [{ type: 'text', text: 'Words' }]
  const headings = [2, -1, 1e12].map((level) => ({ type: 'heading', attrs: { level }, content: words }))
  // Of these starts only 4 lies within 0 to 3999 and keeps its Roman type. The others are counted
  // in digits.
  const lists = [4, -4, 1e12].map((start) => ({
    type: 'orderedList',
    attrs: { type: 'I', start },
    content: [{ type: 'listItem', content: [{ type: 'paragraph', content: words }] }]
  }))
  expect(noteContentToMarkdown({ type: 'doc', content: [...headings, ...lists] }).split(/\n+/)).toEqual([
    ...['## Words', '# Words', '# Words'],
    ...['IV. Words', '-4. Words', '1000000000000. Words']
  ])
})

it('takes no longer for white space without end', () => {
  // A pattern like \s+$ would start anew at each space and fail at the b, some 45 billion steps in
  // all.
  const text = `a${' '.repeat(300_000)}b`
  const start = performance.now()
  expect(noteContentToMarkdown({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })).toBe(text)
  expect(performance.now() - start).toBeLessThan(5000)
})
