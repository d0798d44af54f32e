/*
 * Picks the renderer for a single document and puts it in the canvas frame. The page branch
 * extracts the html again, so prose around a fenced block is not drawn.
 */
import { extractHtmlContent, resolveCanvasFormat } from './canvas-format.ts'
import { CanvasPanel } from './canvas-panel.tsx'
import { CsvPreview } from './csv-preview.tsx'
import { MarkdownPreview } from './markdown-preview.tsx'
import { HtmlIframeRenderer } from './page/html-iframe-renderer.tsx'

interface ChatCanvasProps {
  title: string
  content: string
  contentFormat?: string | null
  onClose: () => void
}

/** A document that the assistant has written: a page, a table or a text. */
export function ChatCanvas({ title, content, contentFormat, onClose }: ChatCanvasProps) {
  // A stated format wins over detection, and one that is neither HTML nor CSV is drawn as
  // Markdown.
  const format = resolveCanvasFormat(contentFormat, content)
  return (
    <CanvasPanel header={<h2 className="flex-1 truncate">{title}</h2>} onClose={onClose}>
      {format === 'HTML' && <HtmlIframeRenderer html={extractHtmlContent(content).html} />}
      {format === 'CSV' && <CsvPreview text={content} />}
      {format !== 'HTML' && format !== 'CSV' && <MarkdownPreview text={content} />}
    </CanvasPanel>
  )
}
