/*
 * Types and pastes text into editors that have the full set of note extensions, and compares the
 * document that results. `note` makes an editor with its own Yjs document, `typeInto` feeds it
 * text in which a line break stands for Enter, and `written` prints the nodes and marks. Where a
 * rule exists for both ways, one editor is typed into and another pasted into, since input rules
 * and paste rules are separate and must agree.
 */
import type { Editor } from '@tiptap/core'
import { expect, it } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import { Doc } from 'yjs'
import { testEditor, typeInto } from '../../document/test-editor.ts'
import { noteExtensions } from '../note-extensions.ts'

function note() {
  const ydoc = new Doc()
  const provider = { awareness: new Awareness(ydoc), synced: true, on() {}, off() {} }
  const editor = testEditor('', noteExtensions({ ydoc, provider, user: { id: 'a', name: 'Ada', color: '#85C1E9', avatar: '' } }))
  // Cuts off the `doc(…)` around the blocks and one empty paragraph at the end, so
  // `doc(horizontalRule, paragraph)` reads `horizontalRule`. An empty paragraph elsewhere stays
  // visible.
  return { editor, written: () => editor.state.doc.toString().replace(/^doc\((.*?)(, paragraph)?\)$/, '$1') }
}

/**
 * Asks the editor's key handlers directly, up to the first that takes the key. The browser's own
 * deleting never happens, so a test sees only what the extensions do.
 */
const pressBackspace = ({ view }: Editor) =>
  view.someProp('handleKeyDown', (handle) => handle(view, new KeyboardEvent('keydown', { key: 'Backspace' })))

it.each([
  '20 seats * 12 months * 9 EUR, 20 * 12 = 240',
  'rm *.tmp *.bak, ls *.log*',
  'SELECT *, a.* FROM a WHERE a == b and c == d',
  'def f(*args, **kwargs): return a ** b ** c',
  '__init__ and _user_id and snake_case_name',
  'about ~~ 5 ~~ or ~~6 seats',
  '+ they like it',
  '> 50 users, > $40k',
  '> $40k deals',
  'don`t and can`t, f(*a,*b), (*a).x, (*b).x'
])('keeps the signs of what is typed or pasted: %s', (text) => {
  const [typed, pasted] = [note(), note()]
  typeInto(typed.editor, text)
  pasted.editor.view.pasteText(text, new ClipboardEvent('paste'))
  expect([typed.written(), pasted.written()]).toEqual([`paragraph("${text}")`, `paragraph("${text}")`])
})

it('marks what stands between two signs, typed or pasted', async () => {
  const [typed, pasted] = [note(), note()]
  const text = 'So **$40k:** *(maybe)* ~~old~~ ==new== _she_, 5 * 3 _he_ (**now**)'
  // The list sign and the second line are there for typing alone: they show that the marks also
  // work within a list item and do not run on into the next one.
  typeInto(typed.editor, `- ${text}\nx`)
  await Promise.resolve()
  pasted.editor.view.pasteText(text, new ClipboardEvent('paste'))
  // The star in "5 * 3" stays because a space follows it, and the comma behind "she" is the letter
  // that sets off the underscore rule.
  const marked =
    'paragraph("So ", bold("$40k:"), " ", italic("(maybe)"), " ", strike("old"), " ", highlight("new"), " ", italic("she"), ", 5 * 3 ", italic("he"), " (", bold("now"), ")")'
  expect([typed.written(), pasted.written()]).toEqual([`bulletList(listItem(${marked}), listItem(paragraph("x")))`, marked])
})

// In "Q4 '25" the sign first becomes an opening quote, as it follows a space, and the digit 2 then
// turns it into an apostrophe. The arrow in "<->" stays because a "<" stands before "->", and
// "!==" stays because no space follows "!=".
it.each([
  ['(a), (b), (c) by Tom (tm)', '(a), (b), (c) by Tom (tm)'],
  ['step 1/2 on 1/4 at 10^30, 0x80 and 1024x768', 'step 1/2 on 1/4 at 10^30, 0x80 and 1024x768'],
  ['So "yes"/"no", *"maybe"*', 'So “yes”/“no”, “maybe”'],
  ["In Q4 '25 it's 'ok'", 'In Q4 ’25 it’s ‘ok’'],
  ['a -> b <- c != d, a <-> b --> c !== d', 'a → b ← c ≠ d, a <-> b --> c !== d'],
  ['npm i --save -- "it\'s" ...', 'npm i --save — “it’s” …'],
  ['see https://a.de/x...y "now"', 'see https://a.de/x...y “now”'],
  ['rated $$ or $$$', 'rated $$ or $$$']
])('prints only signs that mean nothing else: %s', (text, printed) => {
  const { editor } = note()
  typeInto(editor, text)
  expect(editor.getText()).toBe(printed)
})

// A number is dropped only if it equals the list's start plus the item's index. In the second item
// that is 1 + 1, so "2." goes. In the fourth it is 1 + 3, so "5." stays as text. "3.5" is not
// "3.", and a bullet list drops no numbers.
it.each([
  [
    '1. one\n2. two\n3.5 mio\n5. five',
    'orderedList(listItem(paragraph("one")), listItem(paragraph("two")), listItem(paragraph("3.5 mio")), listItem(paragraph("5. five")))'
  ],
  ['- one\n- two\n1. three', 'bulletList(listItem(paragraph("one")), listItem(paragraph("two")), listItem(paragraph("1. three")))'],
  ['[] one\n[ ] two', 'taskList(taskItem(paragraph("one")), taskItem(paragraph("two")))']
])('takes a marker once that is typed before every line: %s', (text, list) => {
  const { editor, written } = note()
  typeInto(editor, text)
  expect(written()).toBe(list)
})

it.each([
  ['- one\n- ', 'bulletList(listItem(paragraph("one")), listItem(paragraph))'],
  ['---\n', 'horizontalRule, paragraph']
])('brings no sign back when the words behind it are undone: %s', (text, written) => {
  const { editor } = note()
  typeInto(editor, `${text}two`)
  // Only "two" may be taken back. The list item or the rule before it stays, and the typed sign
  // does not return.
  editor.commands.undo()
  expect(editor.state.doc.toString()).toContain(written)
})

// "# " makes a heading at once, and "of " then turns it back into text. That needs level one and a
// space right behind "of", so "official" and "## of note" remain headings.
it.each([
  ['# of seats: 120', 'paragraph("# of seats: 120")'],
  ['# next steps', 'heading("next steps")'],
  ['# official price', 'heading("official price")'],
  ['## of note', 'heading("of note")']
])('makes a heading of a line, and no number of things: %s', (text, line) => {
  const { editor, written } = note()
  typeInto(editor, text)
  expect(written()).toBe(line)
})

it('quotes words, also those that stand there already', () => {
  const { editor, written } = note()
  typeInto(editor, 'We need it\n> "So" *be* it')
  // Puts the caret before the first letter. The quote rule then finds its letter in the words
  // behind the sign, not in what is typed. It joins only with a quote above, so the two quotes
  // stay apart.
  editor.commands.setTextSelection(1)
  typeInto(editor, '> ')
  expect(written()).toBe('blockquote(paragraph("We need it")), blockquote(paragraph("“So” ", italic("be"), " it"))')
})

it('holds quoted lines in one quote, and leaves the sign to whoever takes the quote back', () => {
  const { editor, written } = note()
  // Inside the quote a second sign is just removed. After an empty line the text has left the
  // quote, and the new one is joined to it. Backspace then gives back "> f", and the rule does not
  // match again at "> fo", as it looks only at the first letter.
  typeInto(editor, '> one\n> two\n\n> three\n\n> f')
  pressBackspace(editor)
  typeInto(editor, 'our')
  expect(written()).toBe('blockquote(paragraph("one"), paragraph("two"), paragraph("three")), paragraph("> four")')
})

it('begins a new line with Enter behind the sign of a quote, and takes no letter', () => {
  const { editor, written } = note()
  typeInto(editor, 'We need it')
  editor.commands.setTextSelection(1)
  // The quote rule asks for a real space behind the sign, so the line break from Enter does not
  // set it off.
  typeInto(editor, '>\n')
  expect(written()).toBe('paragraph(">"), paragraph("We need it")')
})

it.each(['---', '```', '-'])('gives back %s to whoever presses Backspace behind what Enter has made of it', (text) => {
  const { editor, written } = note()
  typeInto(editor, `${text}\n`)
  // Makes sure that Enter has changed the line, or the Backspace below would prove nothing.
  expect(written()).not.toContain(text)
  pressBackspace(editor)
  // The added letter shows that the caret is back behind the sign.
  typeInto(editor, '!')
  expect(written()).toBe(`paragraph("${text}!")`)
})

it('draws a rule for dashes that stand alone in their line', () => {
  const { editor, written } = note()
  // The rule for a line must match from its start to the Enter, which only the third line does.
  // The "x" lands in the paragraph behind it.
  typeInto(editor, '--- Next steps ---\n*** urgent ***\n---\nx')
  expect(written()).toBe('paragraph("--- Next steps ---"), paragraph("*** urgent ***"), horizontalRule, paragraph("x")')
})

it('marks words that end with an address, typed or pasted, and nothing within one', () => {
  const [typed, pasted] = [note(), note()]
  // A closing sign behind an address still counts, as `outsideCode` does not take it for part of
  // the address. The stars in the last address open nothing, because a slash stands before the
  // first.
  const text = '**see https://a.de** *https://a.de/x* ~~https://a.de~~ ==https://a.de== https://a.de/*b* '
  typeInto(typed.editor, text)
  pasted.editor.view.pasteText(text, new ClipboardEvent('paste'))
  const marked = `paragraph(bold("see "), link(bold("https://a.de")), " ", link(italic("https://a.de/x")), " ", link(strike("https://a.de")), " ", link(highlight("https://a.de")), " ", link("https://a.de/*b*"), " ")`
  expect([typed.written(), pasted.written()]).toEqual([marked, marked])
})

it('leaves code as it is typed or pasted', () => {
  const [typed, pasted] = [note(), note()]
  // While the backtick is open, quotes and dashes stay plain. Once it is closed, the quotes around
  // "now" are printed ones again.
  typeInto(typed.editor, 'run `echo "a" *b* -- ...` "now"')
  pasted.editor.view.pasteText('run `echo *b*`', new ClipboardEvent('paste'))
  expect(typed.written()).toBe(String.raw`paragraph("run ", code("echo \"a\" *b* -- ..."), " “now”")`)
  expect(pasted.written()).toBe('paragraph("run ", code("echo *b*"))')
})
