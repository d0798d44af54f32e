/*
 * Renders ChatMarkdown and checks what a reader gets: chips that leave the next heading intact,
 * links that the window never follows, and growing text without raw signs. The web app's address
 * and the router are mocked, and the openExternal spy, handed to fakeReplies before each test,
 * records what leaves the app.
 */
import { fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { ChatMarkdown } from './chat-markdown.tsx'

// Vitest lifts this above the imports, so the WEBAPP_URL imported here is the mocked one too. The
// module's other exports stay real.
vi.mock('#packages/openapi-client/index.ts', async (original) => ({ ...(await original<object>()), WEBAPP_URL: 'https://app.test' }))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => async () => {} }))
const openExternal = vi.fn<() => Promise<object>>(async () => ({ success: true }))

beforeEach(() => {
  // Forgets the earlier calls but keeps the successful answer.
  openExternal.mockClear()
  fakeReplies({}, { openExternal })
})

it.each([
  ['a line', 'Said\n'],
  ['a block of code', '```js\nlet a\n```\n'],
  ["a table's row", '| Deal |\n|-|\n| Oakrow |\n']
])('keeps the chip of %s, and the heading after it', (_, cited) => {
  // The span takes in the final line feed. For "Said\n" it ends at 5, yet the marker has to go in
  // at 4, or it would stand before "## Next" and spoil the heading.
  const citingSpan = { startIndex: 0, endIndex: cited.length }
  renderSignedIn(
    <ChatMarkdown text={`${cited}## Next`} citations={[{ sourceEntity: 'web', url: 'https://www.a.test', pageTitle: null, citingSpan }]} />
  )
  expect(screen.queryByRole('heading', { name: 'Next' })).not.toBeNull()
  expect(screen.queryByLabelText('Citation 1: a.test')).not.toBeNull()
})

it.each([
  ['[![Go](https://a.test/picture)](https://b.test/)', {}, ['https://b.test/']],
  ['[Go](/contacts/c1)', { ctrlKey: true }, [`${WEBAPP_URL}/contacts/c1`]],
  ['[Go](#top)', {}, []]
])('leaves no click on %s to the window', (text, keys, opened) => {
  renderSignedIn(<ChatMarkdown text={text} />)
  // fireEvent returns false when preventDefault was called, which is required even for "#top",
  // where nothing opens.
  expect(fireEvent.click(screen.getByText('Go'), keys)).toBe(false)
  expect(openExternal.mock.calls.flat()).toEqual(opened)
})

it('shows none of the signs that mark a text while the text is still coming', () => {
  const whole =
    'Hello. **The price** is *lower*, see [the mail](https://a.test/b) and `npm start`.\n\n- **One**\n\n```\nlet a = 2 ** 3\n```\n'
  const plain = 'Hello. The price is lower, see the mail and npm start.'
  const { container, rerender } = renderSignedIn(<ChatMarkdown text="" isStreaming />)
  // Grows the first paragraph by one character at a time. At "Hello. **" the two stars are held
  // back, and "Hello." matches the first six characters of the plain text. The shown text may lag
  // behind, but a stray sign fails.
  for (let length = 1; length <= whole.indexOf('\n'); length++) {
    rerender(<ChatMarkdown text={whole.slice(0, length)} isStreaming />)
    const shown = container.textContent.trim()
    expect(shown).toBe(plain.slice(0, shown.length))
  }
  rerender(<ChatMarkdown text={whole} isStreaming />)
  expect(container.querySelector('pre')?.textContent).toBe('let a = 2 ** 3\n')
  // "p code" leaves out the fenced block, whose stars must stay as written.
  expect([...container.querySelectorAll('strong, em, a, p code')].map(({ textContent }) => textContent)).toEqual([
    'The price',
    'lower',
    'the mail',
    'npm start',
    'One'
  ])
})

it('hides no words behind a sign that marks nothing', () => {
  const text = 'Take it if a <b and 2 * 3 > 5 in the [sic] list'
  const { container } = renderSignedIn(<ChatMarkdown text={text} isStreaming />)
  expect(container.textContent.trim()).toBe(text)
})
