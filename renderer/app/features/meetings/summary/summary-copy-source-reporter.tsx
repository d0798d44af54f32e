import { decodeHtmlEntities, isNodeEmpty } from '@tiptap/core'
import { useCurrentEditor } from '@tiptap/react'
import { useEffect } from 'react'
import type { SummaryCopySource } from './summary-copy-source.ts'

interface SummaryCopySourceReporterProps {
  meetingId: string
  onChange: (source: SummaryCopySource | null) => void
}

/** Sits inside the summary's editor and tells the page whether there is anything to copy, and how. */
export function SummaryCopySourceReporter({ meetingId, onChange }: SummaryCopySourceReporterProps) {
  const { editor } = useCurrentEditor()
  useEffect(() => {
    if (!editor) return
    const getMarkdown = () =>
      editor
        .getMarkdown()
        .replaceAll(/^&nbsp;$/gm, '')
        // The editor writes "&" as "&amp;" and "~" as "\~", but not in code, where somebody may have meant it.
        .replaceAll(/\\([\\`*_[\]~])|(`+)[^]*?\2|&[#\w]+;/g, (part, sign, fence) => sign ?? (fence ? part : decodeHtmlEntities(part)))
        .trim() || null
    let hadContent: boolean | undefined
    const report = () => {
      // At every key. The Markdown of a long summary would take longer than a frame.
      const hasContent = !isNodeEmpty(editor.state.doc, { ignoreWhitespace: true })
      if (hasContent !== hadContent) onChange({ meetingId, hasContent, getMarkdown })
      hadContent = hasContent
    }
    report()
    editor.on('update', report)
    return () => {
      editor.off('update', report)
      onChange(null)
    }
  }, [editor, meetingId, onChange])
  return null
}
