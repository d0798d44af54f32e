import { createContext, memo, useContext, useMemo } from 'react'
import { cn } from '#packages/ui/index.ts'
import { SafeMarkdown } from '../../../base/markdown/safe-markdown.tsx'
import type { InlineCitation } from '../pipeline/inline-citation.ts'
import { ChatCitation } from './chat-citation.tsx'
import { ChatMarkdownLink } from './chat-markdown-link.tsx'
import { citationTag, injectCitationMarkup } from './citation-markup.ts'
import { splitStreamedText } from './split-streamed-text.ts'

const LINKS = { a: ChatMarkdownLink }
const NO_CITATIONS: InlineCitation[] = []
/** The list is made anew with every chunk. Read from here, it leaves the text unparsed and an open popover open. */
const CitationsContext = createContext(NO_CITATIONS)
const Piece = memo(SafeMarkdown)

interface ChatMarkdownProps {
  text: string
  citations?: InlineCitation[]
  isStreaming?: boolean
}

/** A piece of an answer, with a chip behind each span that cites a source. */
export function ChatMarkdown({ text, citations = NO_CITATIONS, isStreaming = false }: ChatMarkdownProps) {
  const markers = useMemo(() => markersFor(citations.length), [citations.length])
  const marked = injectCitationMarkup(text, citations)
  return (
    <CitationsContext value={citations}>
      <div className="markdown">
        {(isStreaming ? splitStreamedText(marked) : [marked]).map((piece, place) => (
          <Piece key={place} text={piece} {...markers} />
        ))}
      </div>
    </CitationsContext>
  )
}

/** Reasoning, a file or a canvas: no citations, and HTML is shown as it is written. */
export function PlainMarkdown({ text, className }: { text: string; className?: string }) {
  return (
    <div className={cn('markdown', className)}>
      <Piece text={text} components={LINKS} />
    </div>
  )
}

function markersFor(count: number) {
  const chips = Array.from({ length: count }, (_, index) => [citationTag(index), () => <CitationMarker index={index} />] as const)
  return { components: { ...LINKS, ...Object.fromEntries(chips) }, html: { tagNames: chips.map(([tag]) => tag) } }
}

function CitationMarker({ index }: { index: number }) {
  const citation = useContext(CitationsContext)[index]
  return citation && <ChatCitation citationNumber={index + 1} citation={citation} />
}
