/*
 * Renders the main view of the toolbar around a test editor and looks its buttons up by accessible
 * name. One helper mounts the view and returns the spy for view changes, and another clicks a
 * button. The tests cover the buttons of an empty note, the place where the link form opens, and
 * the shortcut texts in the block menu.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { EditorContext } from '@tiptap/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { testEditor } from '../../document/test-editor.ts'
import { MainToolbarContent } from './main-toolbar-content.tsx'
import { mobileToolbarViews } from './toolbar-views.tsx'

afterEach(cleanup)

function show(html: string, isMobile: boolean) {
  const editor = testEditor(html)
  const onViewChange = vi.fn()
  render(
    <EditorContext value={{ editor }}>
      <MainToolbarContent {...{ editor, isMobile, onViewChange }} toolbarViews={mobileToolbarViews} />
    </EditorContext>
  )
  return onViewChange
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

describe('the main view of the toolbar', () => {
  it('offers no formatting in an empty note', () => {
    show('<p></p>', true)
    const names = screen.getAllByRole('button').map((button) => button.getAttribute('aria-label'))
    // The comparison covers order as well, so a button that moves fails this test.
    expect(names).toEqual(['Insert block', 'Block options', 'Move Down', 'Move Up'])
  })

  it.each([
    ['another view in a narrow window', true, [['link']], 0],
    ['a popover in a wide one', false, [], 1]
  ])('opens the link form as %s', (_, isMobile, viewChanges, popovers) => {
    const onViewChange = show('<p>|a|</p>', isMobile)
    press('Link')
    // The spy's calls are lists of arguments: [['link']] means one call, with 'link'.
    expect([onViewChange.mock.calls, screen.queryAllByRole('dialog').length]).toEqual([viewChanges, popovers])
  })

  it('shows the shortcuts of block options in a wide window', async () => {
    show('<p>|a|</p>', false)
    press('Block options')
    // The label and its shortcut are joined without a space in textContent.
    expect((await screen.findByRole('menuitem', { name: 'Duplicate node' })).textContent).toBe('Duplicate nodeModD')
  })
})
