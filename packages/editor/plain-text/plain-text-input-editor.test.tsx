/*
 * Mounts the plain text field and fires key and paste events at it, then checks what reaches the
 * callbacks. The editor appears only after the first render, so each test waits for the field
 * before it acts.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { Editor } from '@tiptap/core'
import { createRef } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { PlainTextInputEditor } from './plain-text-input-editor.tsx'

afterEach(cleanup)

it('submits on a plain Enter, with the latest handler, and leaves Enter and Escape to an open popup', async () => {
  const [onSubmit, onDialogKey, ref] = [vi.fn(), vi.fn(), createRef<Editor>()]
  const input = (submit: () => void) => (
    <div onKeyDown={({ key }) => onDialogKey(key)}>
      <PlainTextInputEditor
        ref={ref}
        editorTestId="field"
        onSubmit={submit}
        renderSuggestionMenu={(_, setPopoverVisible) => <button onClick={() => setPopoverVisible(true)} />}
      />
    </div>
  )
  // The first handler does nothing. A field that kept it would leave the mock without a call.
  render(input(() => {})).rerender(input(onSubmit))
  const field = await screen.findByTestId('field')
  // Read as text this is "a\nb\n", "\n", "c\n" and "\n". Cutting the line breaks at the end leaves
  // "a\nb\n\nc".
  ref.current?.commands.setContent('<p>a<br>b</p><p></p><p>c</p><p></p>')

  // Of the three Enters only this one submits: the next is part of a composition, and the last
  // comes after the click has reported an open popup.
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true })
  fireEvent.click(screen.getByRole('button'))
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(onSubmit.mock.calls).toEqual([['a\nb\n\nc']])
  expect(onDialogKey).not.toHaveBeenCalledWith('Escape')
})

it('hands pasted files on, and inserts nothing for them', async () => {
  const [onPasteFiles, onContentChange, file] = [vi.fn(), vi.fn(), new File(['x'], 'chart.png')]
  render(<PlainTextInputEditor editorTestId="field" {...{ onPasteFiles, onContentChange }} />)
  // The clipboard also offers the file's name as text, which would be inserted if the paste went
  // on after the files.
  fireEvent.paste(await screen.findByTestId('field'), { clipboardData: { files: [file], getData: () => 'chart.png' } })
  expect([onPasteFiles.mock.calls, onContentChange.mock.calls]).toEqual([[[[file]]], []])
})
