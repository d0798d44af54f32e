/*
 * Tests the search shortcut against real dialogs of the UI package. A mock stands for the owner of
 * the open state, so a press reports the wanted state but changes nothing until the test rerenders
 * the hook.
 */
import { fireEvent, render, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ConfirmationDialog, Dialog, DialogContent, DialogTitle, unseenField } from '#packages/ui/index.ts'
import { useSearchShortcut } from './use-search-shortcut.ts'

/**
 * A dialog that asks nothing: its role is not `alertdialog`, so it does not hold the search back.
 */
const Tidying = () => (
  <Dialog open>
    <DialogContent aria-describedby={undefined}>
      <DialogTitle>Free up space</DialogTitle>
    </DialogContent>
  </Dialog>
)
const Question = () => (
  <ConfirmationDialog open title="Delete?" description="" cancelLabel="No" confirmLabel="Yes" onConfirm={() => {}} onCancel={() => {}} />
)
/**
 * Curried so that `isOpen` is the hook's prop, and `rerender(true)` plays an owner who has opened
 * the search.
 */
const shortcut = (onOpenChange: (isOpen: boolean) => void) => (isOpen: boolean) =>
  useSearchShortcut({ isOpen, onOpenChange, closeSidebar: () => {} })

it('leaves its keys to a text, but not to a field that nobody sees', () => {
  const change = vi.fn()
  renderHook(shortcut(change), { initialProps: false })
  const [title, ahead] = [document.body.appendChild(document.createElement('input')), unseenField('Note')]
  const isTaken = (target: Element) => !fireEvent.keyDown(target, { key: 'k', ctrlKey: true })
  expect([document.body, title, ahead].map(isTaken)).toEqual([true, false, true])
  // The body and the unseen field count, the visible input does not.
  expect(change).toHaveBeenCalledTimes(2)
  title.remove()
  ahead.remove()
})

it('lays no search over a question, and closes its own', () => {
  const change = vi.fn()
  const { rerender } = renderHook(shortcut(change), { initialProps: false })
  const question = render(<Question />)
  const press = () => fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  press()
  expect(change).not.toHaveBeenCalled()
  // The question is still there, but it blocks opening and not closing, so the press now reports
  // false.
  rerender(true)
  press()
  expect(change).toHaveBeenLastCalledWith(false)
  question.unmount()
  rerender(false)
  press()
  expect(change).toHaveBeenLastCalledWith(true)
})

it('opens the search over any other dialog', () => {
  const change = vi.fn()
  renderHook(shortcut(change), { initialProps: false })
  render(<Tidying />)
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  expect(change).toHaveBeenCalledWith(true)
})
