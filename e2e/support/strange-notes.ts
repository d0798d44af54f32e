/*
 * Builds collaborative notes of arbitrary shape and draws random ones for property tests. The
 * generator yields plain nested arrays, and the writer turns such arrays into shared XML elements
 * inside a Yjs document. Nothing here checks names, attributes or nesting against an editor's
 * schema.
 */
import fc from 'fast-check'
import { XmlElement, XmlText, type Doc, type XmlFragment } from 'yjs'
import { NOTE_FRAGMENT } from '#packages/editor/schema/index.ts'

// What no editor would write: colleagues' programs send any tree that the shared document can hold.

/** A stored element, by its name, attributes and children. A text stands for itself. */
export type Strange = string | [name: string, attributes: Record<string, unknown>, ...children: Strange[]]

/**
 * Replaces whatever the note held. Deleting and writing share one transaction, so observers of the
 * document see a single change.
 */
export function writeStrangeNote(ydoc: Doc, blocks: readonly Strange[]): void {
  const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
  ydoc.transact(() => {
    note.delete(0, note.length)
    // Level by level, as a note may be deeper than functions can call one another.
    const levels: [XmlFragment, readonly Strange[]][] = [[note, blocks]]
    // The array doubles as a queue: for...of also visits the pairs pushed during the loop.
    for (const [parent, children] of levels) {
      parent.insert(0, children.map(emptyElement))
      for (const [index, child] of children.entries()) {
        // The parent was empty before the insert, so a child's place in the array is its index in
        // the parent. Texts got their content on creation and have nothing below them.
        if (typeof child !== 'string') levels.push([parent.get(index) as XmlElement, child.slice(2) as Strange[]])
      }
    }
  })
}

function emptyElement(strange: Strange): XmlElement | XmlText {
  if (typeof strange === 'string') return new XmlText(strange)
  const element = new XmlElement(strange[0])
  // The cast is for the type checker alone; numbers, null and undefined are passed on as they are.
  for (const [key, value] of Object.entries(strange[1])) element.setAttribute(key, value as string)
  return element
}

export const times = <T>(count: number, make: (index: number) => T): T[] => Array.from({ length: count }, (_, index) => make(index))

/**
 * Wraps from the inside out: a depth of 2 gives wrap(wrap(innermost)), and 0 gives innermost
 * itself. A fold instead of recursion keeps great depths off the call stack.
 */
export const within = (depth: number, wrap: (inner: Strange) => Strange, innermost: Strange): Strange =>
  times(depth, () => wrap).reduce((inner, wrapAgain) => wrapAgain(inner), innermost)

const SPANS = [undefined, 0, 1, 7, 60, 1000, 3_000_000, -1, 1.5, '3', null]
const FORMULAS = [
  'x',
  '{',
  '\\frac{',
  '\\sqrt{',
  'x^{',
  '\\left(',
  'a&',
  '\\\\',
  '\\begin{matrix}',
  '\\def\\a{\\a\\a}\\a',
  '\\rule{9999em}{9999em}'
]
/**
 * Among them a lone combining accent, a right-to-left override, one very wide ligature and an
 * emoji of two UTF-16 units.
 */
const TEXTS = ['a', 'word ', ' ', '\n', '\t', '\u0301', '\u202E', '\uFDFD', '😀']

/** Notes of up to some thousand elements. */
export const strangeNotes: fc.Arbitrary<Strange[]> = fc.gen().map((draw) => {
  // fc.nat includes its maximum, hence the minus one: below(4) gives 0 to 3. The limit must be at
  // least 1.
  const below = (limit: number): number => draw(fc.nat, limit - 1)
  const oneOf = <T>(list: readonly T[]): T => list[below(list.length)]!
  const often = (): number => oneOf([1, 2, 5, 30, 200])
  const text = (): string => oneOf(TEXTS).repeat(oneOf([1, 10, 3000]))
  const paragraph = (): Strange => ['paragraph', {}, text()]
  // Openings and closing braces are counted independently, so they rarely match: three times
  // '\\sqrt{' with one '}' leaves two groups open.
  const formula = (): string => oneOf(FORMULAS).repeat(below(900)) + 'a' + '}'.repeat(below(300))
  const list = (name: string, item: string, inner: Strange): Strange => [name, {}, [item, {}, paragraph(), inner]]
  const cell = (): Strange => [oneOf(['tableCell', 'tableHeader']), { colspan: oneOf(SPANS), rowspan: oneOf(SPANS) }, paragraph()]
  // Functions, so that a kind of block draws random values just when it is picked.
  const blocks: (() => Strange[])[] = [
    () => times(often(), paragraph),
    () => [within(often() * 5, (inner) => ['blockquote', {}, inner], paragraph())],
    () => [within(often(), (inner) => list('bulletList', 'listItem', inner), paragraph())],
    () => [within(often(), (inner) => list('taskList', 'taskItem', inner), paragraph())],
    () => [within(below(40), (inner) => ['table', {}, ['tableRow', {}, ['tableCell', {}, inner]]], paragraph())],
    () => [['table', {}, ...times(often(), (): Strange => ['tableRow', {}, ...times(oneOf([0, 1, 3, 30]), cell)])]],
    () => times(1 + below(5), () => ['blockMath', { latex: formula() }]),
    () => [['paragraph', {}, ...times(1 + below(5), (): Strange => ['inlineMath', { latex: formula() }])]],
    () => [['paragraph', {}, ...times(often(), (index): Strange => [oneOf(['emoji', 'citationRef', 'hardBreak']), { name: `n${index}` }])]],
    () =>
      times(often(), () => [oneOf(['imageUpload', 'meetingBlock', 'htmlBlock', 'horizontalRule', 'image']), { width: 1e9, height: -1 }]),
    () => [['codeBlock', { language: text() }, text()]]
  ]
  // One to four picks, where a kind may come twice. Flattening by one level joins their lists and
  // leaves the elements whole.
  return times(1 + below(4), () => oneOf(blocks)()).flat()
})
