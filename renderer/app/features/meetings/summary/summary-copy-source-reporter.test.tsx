import { Markdown } from '@tiptap/markdown'
import { Editor, EditorContext } from '@tiptap/react'
import { StarterKit } from '@tiptap/starter-kit'
import { render } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { SummaryCopySourceReporter } from './summary-copy-source-reporter.tsx'

it('tells when there is something to copy, and makes Markdown of it only when asked', () => {
  const editor = new Editor({ extensions: [StarterKit, Markdown], content: '<p></p><p> </p>' })
  onTestFinished(() => editor.destroy())
  const getMarkdown = vi.spyOn(editor, 'getMarkdown')
  const onChange = vi.fn()
  render(
    <EditorContext value={{ editor }}>
      <SummaryCopySourceReporter meetingId="m" onChange={onChange} />
    </EditorContext>
  )
  for (const key of 'Key') editor.commands.insertContentAt(editor.state.doc.content.size - 1, key)
  expect(onChange.mock.calls.map(([source]) => source.hasContent)).toEqual([false, true])
  expect(getMarkdown).not.toHaveBeenCalled()
  expect(onChange.mock.lastCall![0].getMarkdown()).toBe('Key')
})
