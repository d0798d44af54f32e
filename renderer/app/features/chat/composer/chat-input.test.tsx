/*
 * Tests when the composer sends and what becomes of text that cannot go yet. The text lives in the
 * `useUnsentWords` store under the composer's `name`, so the store is reset before each test, or
 * words left by one would stand in the field of the next.
 */
import { fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useUnsentWords } from '../../chat-state/unsent-words.ts'
import { ChatInput } from './chat-input.tsx'

const onSend = vi.fn<(text: string) => void>()
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const enter = (how: object = {}) => fireEvent.keyDown(field(), { key: 'Enter', ...how })

beforeEach(() => {
  onSend.mockClear()
  useUnsentWords.setState(useUnsentWords.getInitialState())
})

it('sends on a plain Enter, and not on the one that picks a word of an input method', () => {
  renderSignedIn(<ChatInput name="a" onSend={onSend} />)
  type(' 価格\n')
  // `isComposing` and key code 229 both mark a key that an input method is still handling, so that
  // Enter only picks a word.
  for (const how of [{ isComposing: true }, { keyCode: 229 }, { shiftKey: true }, { ctrlKey: true }, { metaKey: true }]) enter(how)
  expect(onSend).not.toHaveBeenCalled()
  enter()
  expect([onSend.mock.calls, field().value]).toEqual([[['価格']], ''])
})

it('keeps what is typed during an answer or a failure, for its own chat, while the composer is away', () => {
  const { rerender } = renderSignedIn(<ChatInput name="a" isStreaming onSend={onSend} onStop={() => {}} />)
  expect(screen.queryByLabelText('Stop generating')).not.toBeNull()
  type('And then?')
  enter()
  expect(onSend).not.toHaveBeenCalled()
  // A new `key` makes React build another composer, so the text that later returns under the name
  // 'a' can only come from the store.
  rerender(<ChatInput key="other" name="b" onSend={onSend} />)
  expect(field().value).toBe('')
  rerender(<ChatInput key="back" name="a" disabled onSend={onSend} />)
  enter()
  // `disabled` holds back the sending, not the typing: the field itself stays enabled.
  expect([onSend.mock.calls, field().disabled]).toEqual([[], false])
  rerender(<ChatInput key="back" name="a" onSend={onSend} />)
  enter()
  expect(onSend.mock.calls).toEqual([['And then?']])
})

it('has the keyboard after a press on the shortcut beside it', () => {
  renderSignedIn(
    <ChatInput name="a" onSend={onSend} shortcut={{ label: 'Prepare', icon: () => null, onClick: () => onSend('Prepare me') }} />
  )
  // `fireEvent.click` moves no focus by itself, so the field has it only because the composer
  // hands it over.
  fireEvent.click(screen.getByText('Prepare'))
  expect([onSend.mock.calls, document.activeElement]).toEqual([[['Prepare me']], field()])
})
