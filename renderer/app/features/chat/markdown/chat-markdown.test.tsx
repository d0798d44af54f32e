import { fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { ChatMarkdown } from './chat-markdown.tsx'

vi.mock('#packages/openapi-client/index.ts', async (original) => ({ ...(await original<object>()), WEBAPP_URL: 'https://app.test' }))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => async () => {} }))
const openExternal = vi.fn<() => Promise<object>>(async () => ({ success: true }))

beforeEach(() => {
  openExternal.mockClear()
  fakeReplies({}, { openExternal })
})

it.each([
  ['a line', 'Said\n'],
  ['a block of code', '```js\nlet a\n```\n'],
  ["a table's row", '| Deal |\n|-|\n| Oakrow |\n']
])('keeps the chip of %s, and the heading after it', (_, cited) => {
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
  expect(fireEvent.click(screen.getByText('Go'), keys)).toBe(false)
  expect(openExternal.mock.calls.flat()).toEqual(opened)
})
