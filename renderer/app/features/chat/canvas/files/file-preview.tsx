/*
 * Loads one output file and picks its renderer by extension. Failure, loading and a file that
 * cannot be shown as text are settled first, so the renderers below are sure of a text.
 */
import { LongText } from '../../../../base/markdown/long-text.tsx'
import { ConversationSpinner } from '../../instance/load-states.tsx'
import { LoadFailure } from '../../surface/load-failure.tsx'
import { CsvPreview } from '../csv-preview.tsx'
import { MarkdownPreview } from '../markdown-preview.tsx'
import { HtmlIframeRenderer } from '../page/html-iframe-renderer.tsx'
import { FileNotice } from './file-notice.tsx'
import { useArtifactContent } from './file-queries.ts'
import { fileExtension } from './output-files.ts'

export function FilePreview({ chatId, path }: { chatId: string; path: string }) {
  const { data, isError, refetch } = useArtifactContent(chatId, path)
  if (isError) return <LoadFailure text="Failed to load file" action="Try again" retry={refetch} />
  // Tests the result object and not its text, so an empty file does not look like one that is
  // still loading.
  if (!data) return <ConversationSpinner />
  // Covers a file whose type is not on the text list as well as one that the server refused with
  // 413 or 415.
  if (data.kind === 'unsupported') {
    return (
      <FileNotice title="Preview not available">
        This file type can't be previewed in the desktop app yet. Open the chat in the web app to see it.
      </FileNotice>
    )
  }
  // fileExtension returns lower case, so PAGE.HTM is drawn as a page. Other text, such as json or
  // a Dockerfile, is shown as it is.
  switch (fileExtension(path)) {
    case 'html':
    case 'htm':
      return <HtmlIframeRenderer html={data.text} />
    case 'csv':
      return <CsvPreview text={data.text} />
    case 'tsv':
      return <CsvPreview text={data.text} separator={'\t'} />
    case 'md':
    case 'mdx':
      return <MarkdownPreview text={data.text} />
    default:
      return (
        <div className="min-h-0 flex-1 overflow-y-auto p-4 font-mono text-caption select-text">
          <LongText text={data.text} />
        </div>
      )
  }
}
