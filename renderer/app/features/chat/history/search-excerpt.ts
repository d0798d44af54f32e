import { highlightParts } from '../../../base/lists/highlight-parts.ts'

const LEADING_CHARS = 40
const TRAILING_CHARS = 160

/** The place of the first match in a long text, with "..." where it is cut. */
export function extractSearchExcerpt(text: string, query: string): string {
  const parts = highlightParts(text, query)
  const match = parts.find(({ isMatch }) => isMatch)
  const place = parts[0] === match ? 0 : (parts[0]?.text.length ?? 0)
  const start = match ? Math.max(0, place - LEADING_CHARS) : 0
  const end = TRAILING_CHARS + (match ? place + match.text.length : LEADING_CHARS)
  return `${start > 0 ? '...' : ''}${text.slice(start, end)}${end < text.length ? '...' : ''}`
}
