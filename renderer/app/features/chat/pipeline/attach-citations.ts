/*
 * Ties the citations of a message to the text nodes that were built from its parts. The backend
 * gives positions in the text of the whole message, so they are first turned into string indices
 * and then matched with the place where each node begins. Both exported functions change the nodes
 * in place and append to them, so they should run once on freshly built nodes. Inline citations
 * are cut to the node's range, while source citations go whole to one node.
 */
import {
  ChatDataPartType,
  CITATION_TYPE,
  isChatCitation,
  isBackendSourceCitationData,
  optionalString,
  type ChatMessagePart,
  type SourceCitation
} from '#packages/chat-core/model/index.ts'
import { fieldsOf } from '../tools/tool-input.ts'
import { readCitedSource, type InlineCitation } from './inline-citation.ts'
import type { RenderNode, TextNode } from './render-nodes.ts'

const RENDERABLE_SOURCE_CITATION_KINDS = ['query_basis']

/** Gives each text node the citations that fall inside it, and answers with those of the whole message. */
export function extractAndAttachCitations(parts: ChatMessagePart[], nodes: RenderNode[]): InlineCitation[] {
  // Positions count through all text parts joined without a separator, blank ones included.
  const text = getFullMessageText(parts)
  const citations = dataOf(parts, CITATION_TYPE)
    .filter(isChatCitation)
    .map((data): InlineCitation => {
      // Data that fails the guard has been dropped by now, so the span can be read without checks.
      const { start, end } = codePointIndicesToJsIndices(text, data.citing_span.start_index, data.citing_span.end_index)
      return { ...readCitedSource(data), citingSpan: { startIndex: start, endIndex: end } }
    })
  // A citation may cross several nodes and gives each its own share, counted from that node's
  // start. For a citation at 5 to 15 and nodes beginning at 0 and 10, the first gets 5 to 10 and
  // the second 0 to 5. Where they do not meet, the end is not past the start and nothing is added.
  // The returned citations keep their positions in the whole message.
  for (const { node, start } of getTextNodeSpans(parts, nodes)) {
    for (const citation of citations) {
      const startIndex = Math.max(citation.citingSpan.startIndex - start, 0)
      const endIndex = Math.min(citation.citingSpan.endIndex - start, node.text.length)
      if (endIndex > startIndex) node.citations.push({ ...citation, citingSpan: { startIndex, endIndex } })
    }
  }
  return citations
}

/** Gives each source citation to the text node that it follows. */
export function attachSourceCitations(parts: ChatMessagePart[], nodes: RenderNode[]): void {
  const text = getFullMessageText(parts)
  const spans = getTextNodeSpans(parts, nodes)
  const placed = dataOf(parts, ChatDataPartType.SourceCitation)
    .filter(isBackendSourceCitationData)
    .filter(({ kind }) => RENDERABLE_SOURCE_CITATION_KINDS.includes(kind))
    .map(({ anchor, kind, ref, payload }) => ({
      position: codePointIndexToJsIndex(text, sourceCitationOffset(anchor)),
      kind,
      ref,
      payload
    }))
  // Sorting first means each node receives its citations in reading order.
  for (const { position, ...citation } of placed.toSorted((a, b) => a.position - b.position)) {
    // With nodes beginning at 0 and 10, position 10 still belongs to the first, as it marks the
    // end of that text, and 11 to the second. Position 0 follows no node and falls to the first
    // one.
    const span = spans.findLast(({ start }) => start < position) ?? spans[0]
    if (span) (span.node.sourceCitations ??= []).push(citation)
  }
}

/** Where each text node begins in the whole message's text, of which the blank parts are a piece too. */
function getTextNodeSpans(parts: ChatMessagePart[], nodes: RenderNode[]): { node: TextNode; start: number }[] {
  // Relies on `buildRenderSequence` making one text node for each part that is not blank, in the
  // same order; the two blank tests must stay alike. For the parts 'Hi', ' ' and 'You' the starts
  // are 0 and 3, since the blank part has no node but still takes up a place.
  const starts: number[] = []
  let offset = 0
  for (const text of textsOf(parts)) {
    if (text.trim()) starts.push(offset)
    offset += text.length
  }
  return nodes.filter((node) => node.kind === 'text').map((node, place) => ({ node, start: starts[place]! }))
}

function getFullMessageText(parts: ChatMessagePart[]): string {
  return textsOf(parts).join('')
}

function textsOf(parts: ChatMessagePart[]): string[] {
  // A text part without a usable string counts as empty and moves no position.
  return parts.flatMap((part) => (part.type === 'text' ? (optionalString(part.text) ?? '') : []))
}

function dataOf(parts: ChatMessagePart[], type: string): unknown[] {
  return parts.filter((part) => part.type === type).map((part) => fieldsOf(part).data)
}

function sourceCitationOffset(anchor: SourceCitation['anchor']): number {
  // An anchor that is a range counts from its end, so the citation stands after the words it
  // supports.
  return anchor.type === 'point' ? anchor.offset : anchor.end_index
}

/** The backend counts code points, of which some take two places in a string. */
function codePointIndexToJsIndex(text: string, offset: number): number {
  // For a letter, an emoji above U+FFFF and another letter, offset 2 gives index 3. An offset
  // beyond the text stops at its length.
  let index = 0
  for (let passed = 0; passed < offset && index < text.length; passed++) index += text.codePointAt(index)! > 0xffff ? 2 : 1
  return index
}

function codePointIndicesToJsIndices(text: string, startOffset: number, endOffset: number): { start: number; end: number } {
  const start = codePointIndexToJsIndex(text, startOffset)
  // A span whose end lies before its start becomes empty, and is then attached to no node.
  return { start, end: Math.max(start, codePointIndexToJsIndex(text, endOffset)) }
}
