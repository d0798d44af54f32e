import type { InlineCitation } from '../pipeline/inline-citation.ts'

const TAG_PREFIX = 'x-cite-'

/** The name of the empty element that stands for a citation's chip. */
export function citationTag(index: number): string {
  return TAG_PREFIX + index
}

/** Puts a marker at the end of each cited span. */
export function injectCitationMarkup(text: string, citations: Pick<InlineCitation, 'citingSpan'>[]): string {
  const markers = citations.flatMap(({ citingSpan: { startIndex, endIndex } }, index) =>
    endIndex > Math.max(startIndex, 0) && endIndex <= text.length ? placeMarker(text.slice(0, endIndex), citationTag(index)) : []
  )
  return markers
    .toSorted((a, b) => b.place - a.place)
    .reduce((marked, { marker, place }) => marked.slice(0, place) + marker + marked.slice(place), text)
}

/** A marker must not begin the next line, where it would spoil a heading, nor follow the end of a table's row or of a block of code. */
function placeMarker(textBefore: string, tag: string): { marker: string; place: number } {
  const marker = `<${tag}></${tag}>`
  const text = textBefore.trimEnd()
  const line = text.slice(text.lastIndexOf('\n') + 1)
  if (/^ *(`{3,}|~{3,})$/.test(line)) return { marker: `\n${marker}`, place: text.length }
  return { marker, place: /^ *\|.*\|$/.test(line) ? text.length - 1 : text.length }
}
