/*
 * Fixes the look of search hits in transcript names and lines.
 */
import { HighlightedText } from '../../../base/lists/highlighted-text.tsx'

export function HighlightedTranscriptText(props: { text: string; query: string }) {
  return <HighlightedText {...props} markClassName="rounded-sm bg-warning text-primary" />
}
