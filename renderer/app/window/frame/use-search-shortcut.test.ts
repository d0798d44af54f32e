/*
 * Presses Ctrl+K on different targets and counts the calls of a mock, once with fields on the page
 * and once with an open alert dialog.
 */
import { fireEvent, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { unseenField } from '#packages/ui/index.ts'
import { useSearchShortcut } from './use-search-shortcut.ts'

it('leaves its keys to a text, but not to a field that nobody sees', () => {
  const toggle = vi.fn()
  renderHook(() => useSearchShortcut(toggle))
  const [title, ahead] = [document.body.appendChild(document.createElement('input')), unseenField('Note')]
  // `fireEvent` returns false once a handler has called `preventDefault`, so the negation reads as
  // "the shortcut took the key".
  const isTaken = (target: Element) => !fireEvent.keyDown(target, { key: 'k', ctrlKey: true })
  expect([document.body, title, ahead].map(isTaken)).toEqual([true, false, true])
  expect(toggle).toHaveBeenCalledTimes(2)
  title.remove()
  ahead.remove()
})

it('lays no search over a question', () => {
  const toggle = vi.fn()
  renderHook(() => useSearchShortcut(toggle))
  // Bare markup is enough, as a question is recognised by its role and `data-state`.
  document.body.innerHTML = '<div role="alertdialog" data-state="open"></div>'
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  expect(toggle).not.toHaveBeenCalled()
  document.body.innerHTML = ''
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  expect(toggle).toHaveBeenCalledOnce()
})
