/*
 * Runs the reporter against a real editor and checks what it hands to the page. One test follows
 * the reports while text is typed, the other compares the copied Markdown with what the reader
 * sees, including characters that Markdown or HTML would escape.
 */
import { Markdown } from '@tiptap/markdown'
import { Editor, EditorContext } from '@tiptap/react'
import { StarterKit } from '@tiptap/starter-kit'
import { render } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { SummaryCopySourceReporter } from './summary-copy-source-reporter.tsx'
import type { SummaryCopySource } from './summary-copy-source.ts'

/**
 * Mounts the reporter with the editor in its context, as the summary page does. The first report
 * is made on mounting, so `onChange` already has a call when this returns.
 */
function sourceOf(content: string) {
  const editor = new Editor({ extensions: [StarterKit, Markdown], content })
  onTestFinished(() => editor.destroy())
  const onChange = vi.fn<(source: SummaryCopySource | null) => void>()
  render(
    <EditorContext value={{ editor }}>
      <SummaryCopySourceReporter meetingId="m" onChange={onChange} />
    </EditorContext>
  )
  return { editor, onChange }
}

it('tells when there is something to copy, and makes Markdown of it only when asked', () => {
  const { editor, onChange } = sourceOf('<p></p><p> </p>')
  const getMarkdown = vi.spyOn(editor, 'getMarkdown')
  // Inserts "K", "e" and "y" one by one. The end of the document less 1 lies just inside the last
  // paragraph.
  for (const key of 'Key') editor.commands.insertContentAt(editor.state.doc.content.size - 1, key)
  // The first report says false, as blank paragraphs are no content. "K" turns it to true, and "e"
  // and "y" change nothing, so no third call follows.
  expect(onChange.mock.calls.map(([source]) => source?.hasContent)).toEqual([false, true])
  expect(getMarkdown).not.toHaveBeenCalled()
  expect(onChange.mock.lastCall![0]?.getMarkdown()).toBe('Key')
})

// Entities are decoded once and only outside code. The text `&amp;` is written by the editor as
// `&amp;amp;` and must come out as `&amp;`, not as a bare `&`, while `&lt;` inside a code span or
// a fenced block stays as typed.
it.each([
  ['<p>R&amp;D budget &lt; 10 %, <b>"Q&amp;A"</b> -&gt; May</p>', 'R&D budget < 10 %, **"Q&A"** -> May'],
  ['<p>~20 seats [pilot], 2 * 3, C:\\new_files</p>', '~20 seats [pilot], 2 * 3, C:\\new_files'],
  ['<p>Write &amp;amp; for &amp;</p>', 'Write &amp; for &'],
  ['<p>Open:</p><p style="white-space: pre">    <b>Offer</b></p>', 'Open:\n\n    **Offer**'],
  ['<p>A ` &amp; a <code>&amp;lt;</code> &amp; <code>a ` &amp;amp;</code></p>', 'A ` & a `&lt;` & ``a ` &amp;``'],
  ['<pre><code>`&amp;lt;` &amp;gt;</code></pre><p>R&amp;D</p>', '```\n`&lt;` &gt;\n```\n\nR&D']
])('copies the signs as they stand: %s', (content, copied) => {
  expect(sourceOf(content).onChange.mock.lastCall![0]?.getMarkdown()).toBe(copied)
})
