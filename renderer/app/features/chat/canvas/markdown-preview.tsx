/*
 * Gives Markdown text a padded area that scrolls by itself and can be selected.
 */
import { PlainMarkdown } from '../markdown/chat-markdown.tsx'

export function MarkdownPreview({ text }: { text: string }) {
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-4 select-text">
      <PlainMarkdown text={text} />
    </div>
  )
}
