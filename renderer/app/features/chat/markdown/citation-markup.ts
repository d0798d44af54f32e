import type { InlineCitation } from '../pipeline/inline-citation.ts'

const TAG_PREFIX = 'x-cite-'

/** The name of the empty element that stands for a citation's chip. */
export function citationTag(index: number): string {
  return TAG_PREFIX + index
}

/** Puts a marker at the end of each cited span, before the blanks that end it: on the next line it would spoil a heading or a list. */
export function injectCitationMarkup(text: string, citations: Pick<InlineCitation, 'citingSpan'>[]): string {
  const markers = citations.flatMap(({ citingSpan: { startIndex, endIndex } }, index) =>
    endIndex > Math.max(startIndex, 0) && endIndex <= text.length
      ? { tag: citationTag(index), place: text.slice(0, endIndex).trimEnd().length }
      : []
  )
  return markers
    .toSorted((a, b) => b.place - a.place)
    .reduce((marked, { tag, place }) => `${marked.slice(0, place)}<${tag}></${tag}>${marked.slice(place)}`, text)
}
