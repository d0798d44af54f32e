/*
 * Renders whole texts through SafeMarkdown to see when raw HTML is built and when it is shown as
 * written. The custom element x-own becomes a mark, so counting marks tells whether the caller's
 * own elements survive.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { SafeMarkdown } from './safe-markdown.tsx'

afterEach(cleanup)

const COMPONENTS = { a: () => null, 'x-own': () => <mark /> }
const OWN = { tagNames: ['x-own'] }
const show = (text: string) => render(<SafeMarkdown text={text} components={COMPONENTS} html={OWN} />).container
const opened = (count: number) => Array.from({ length: count }, (_, index) => `<b id="${index}">`).join('')

// The first has 1,900 opening tags, over the limit of 100. The second stays under it, but 99 times
// its thousands of nodes exceeds 150,000.
it.each([
  ['950 tags before 950 open paragraphs', opened(950) + '<p>'.repeat(950)],
  ['99 open tags before a long report', `${opened(99)}\n\n${'A line\n\n'.repeat(1500)}`]
])('shows %s as they are written, and still builds its own elements', (_, text) => {
  const shown = show(`**Deal**<x-own></x-own>\n\n${text}`)
  expect(shown.querySelectorAll('*').length).toBeLessThan(2000)
  expect([shown.querySelectorAll('b, mark, strong').length, shown.textContent]).toEqual([2, expect.stringContaining('<b id="98">')])
})

// Within svg the parser lets an input have children, and React throws on those, so the checkbox
// has to drop them.
it('survives an element that has been given what it cannot hold', () => {
  expect(show('<svg><input>Deal\n\n- [x] Done').querySelectorAll('input:checked')).toHaveLength(1)
})

it('builds the HTML of an honest answer, however many line breaks and sources it has', () => {
  // Only sub counts here: 90 tags, as br and the own element are left out.
  const row = '| Tidewell<br>Oakrow | H<sub>2</sub>O<x-own></x-own> |\n'
  const shown = show(`| Deal | Note |\n|-|-|\n${row.repeat(90)}\n\n\`\`\`html\n${'<i></i>'.repeat(200)}\n\`\`\``)
  expect(['br', 'sub', 'mark', 'i'].map((name) => shown.querySelectorAll(name).length)).toEqual([90, 90, 90, 0])
})
