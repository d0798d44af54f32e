/*
 * Mounts the overlay in a real editor with a one-cell table and checks that opening the host's
 * menu is reported and takes pointer events from the corner grips.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { EditorContent } from '@tiptap/react'
import { afterEach, expect, it, vi } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import { noteSchemaExtensions } from '../schema/note-schema.ts'
import { TableCellSelectionOverlay } from './table-cell-selection-overlay.tsx'
import { tableKit } from './table-kit.ts'

afterEach(cleanup)

const CellMenu = ({ onOpenChange }: { onOpenChange: (open: boolean) => void }) => <button onClick={() => onOpenChange(true)}>Cell</button>

it('draws a host’s cell menu, and rests the grips while that is open', async () => {
  // Swaps only the table extension, matched by name, so that the rest of the schema stays as it
  // is.
  const extensions = noteSchemaExtensions.map((stored) => (stored.name === tableKit.name ? tableKit : stored))
  const editor = testEditor('<table><tr><td>a|</td></tr></table>', extensions)
  const onMenuOpenChange = vi.fn()
  render(
    <EditorContent editor={editor}>
      <TableCellSelectionOverlay editor={editor} cellMenu={CellMenu} onMenuOpenChange={onMenuOpenChange} />
    </EditorContent>
  )
  const gripPointerEvents = () => document.querySelector<HTMLElement>('[data-corner]')!.style.pointerEvents
  // The outline is first measured in an animation frame, so the button has to be waited for.
  const button = await screen.findByText('Cell')
  expect(gripPointerEvents()).toBe('')
  fireEvent.click(button)
  // Exactly one call, with `true`.
  expect([onMenuOpenChange.mock.calls, gripPointerEvents()]).toEqual([[[true]], 'none'])
})
