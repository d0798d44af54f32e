/*
 * Turns a text into React nodes without a wrapper: matching pieces become mark elements keyed by
 * their place, the others stay plain strings in order.
 */
import { highlightParts } from './highlight-parts.ts'

interface HighlightedTextProps {
  text: string
  query: string
  markClassName?: string
}

/** A text with the matches of a search marked. */
export function HighlightedText({ text, query, markClassName = 'bg-transparent font-medium text-primary' }: HighlightedTextProps) {
  return highlightParts(text, query).map((part, index) =>
    part.isMatch ? (
      <mark key={index} className={markClassName}>
        {part.text}
      </mark>
    ) : (
      part.text
    )
  )
}
