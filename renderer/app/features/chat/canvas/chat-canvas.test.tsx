/*
 * Checks the document canvas as the user meets it: it survives content that fails to draw,
 * announces cut columns, and reacts to Escape depending on the dock around it.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { DockSlotContext, type DockSlotValue } from '../../dock-state/dock-slot-context.ts'
import { ChatCanvas } from './chat-canvas.tsx'

// Makes Markdown fail on drawing, so the error boundary inside the canvas frame is put to work.
vi.mock('./markdown-preview.tsx', () => ({
  MarkdownPreview() {
    throw new RangeError('Maximum call stack size exceeded')
  }
}))

it('can still be closed when its content cannot be drawn', () => {
  renderSignedIn(<ChatCanvas title="Offer" content="Text" onClose={() => {}} />)
  expect(screen.queryByText('Something went wrong.')).not.toBeNull()
  expect(screen.queryByLabelText('Close canvas')).not.toBeNull()
})

it('says where it cuts a table that is too wide to draw', () => {
  // 500 times "a," parses to 501 cells, the last one empty, which is above the limit of 100.
  const { container } = renderSignedIn(<ChatCanvas title="Deals" content={'a,'.repeat(500)} contentFormat="CSV" onClose={() => {}} />)
  expect(container.querySelectorAll('th')).toHaveLength(100)
  expect(screen.queryByText('Showing first 100 columns')).not.toBeNull()
})

it('closes with Escape where the chat has the page to itself, and leaves the key to the dock', () => {
  const onClose = vi.fn()
  const canvas = <ChatCanvas title="Deals" content="a,b" contentFormat="CSV" onClose={onClose} />
  // Even with the chat expanded the dock keeps the key, because ChatCanvas passes no onEscape.
  const { unmount } = renderSignedIn(<DockSlotContext value={{ isChatExpanded: true } as DockSlotValue}>{canvas}</DockSlotContext>)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  unmount()
  renderSignedIn(canvas)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})
