import { fireEvent, render, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ConfirmationDialog, Dialog, DialogContent, DialogTitle, unseenField } from '#packages/ui/index.ts'
import { useSearchShortcut } from './use-search-shortcut.ts'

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

it('leaves its keys to a text, but not to a field that nobody sees', () => {
  const change = vi.fn()
  renderHook(() => useSearchShortcut(false, change))
  const [title, ahead] = [document.body.appendChild(document.createElement('input')), unseenField('Note')]
  const isTaken = (target: Element) => !fireEvent.keyDown(target, { key: 'k', ctrlKey: true })
  expect([document.body, title, ahead].map(isTaken)).toEqual([true, false, true])
  expect(change).toHaveBeenCalledTimes(2)
  title.remove()
  ahead.remove()
})

it.each([{ Modal: Tidying }, { Modal: Question }])('lays no search over another dialog, and closes its own: %#', ({ Modal }) => {
  const change = vi.fn()
  const { rerender } = renderHook((isOpen: boolean) => useSearchShortcut(isOpen, change), { initialProps: false })
  const modal = render(<Modal />)
  const press = () => fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  press()
  expect(change).not.toHaveBeenCalled()
  rerender(true)
  press()
  expect(change).toHaveBeenLastCalledWith(false)
  modal.unmount()
  rerender(false)
  press()
  expect(change).toHaveBeenLastCalledWith(true)
})
