import { highlightParts } from '../../../base/lists/highlight-parts.ts'

/** A text with the matches of a search marked. */
export function HighlightedTranscriptText({ text, query }: { text: string; query: string }) {
  return highlightParts(text, query).map((part, index) =>
    part.isMatch ? (
      <mark key={index} className="rounded-sm bg-warning text-primary">
        {part.text}
      </mark>
    ) : (
      part.text
    )
  )
}
