/*
 * Renders the markdown of a preparation with two elements replaced: spans that mark a citation
 * become popovers, and links become buttons that open the browser. The citations travel through a
 * context because the component map is a constant and takes no values from a render.
 */
import { createContext, useContext, type ComponentProps } from 'react'
import type { ExtraProps } from 'react-markdown'
import { SafeMarkdown } from '../../../base/markdown/safe-markdown.tsx'
import { isValidUrl, openInBrowser } from '../../../base/navigation/web-address.ts'
import type { CitationMap } from '../citations/citation-map.ts'
import { PrepCitationPopover } from '../citations/prep-citation-popover.tsx'

/**
 * Span reads exactly these attributes, so the two have to be changed together.
 */
const prepSanitizeSchema = { spanAttributes: ['dataType', 'dataCitationNumber'] }
/**
 * Being constant, these keep their identity between renders; components made anew each time would
 * be remounted, closing an open popover.
 */
const COMPONENTS = { span: Span, a: Link }

const NO_CITATIONS: CitationMap = new Map()
const CitationsContext = createContext(NO_CITATIONS)

/** A preparation to read, with the sources behind its references. */
export function PrepContent({ content, citations = NO_CITATIONS }: { content: string; citations?: CitationMap }) {
  return (
    <CitationsContext value={citations}>
      <div className="markdown">
        <SafeMarkdown text={content} components={COMPONENTS} html={prepSanitizeSchema} />
      </div>
    </CitationsContext>
  )
}

/**
 * The markdown node is taken out of the props so that it is not passed on to the DOM element.
 */
function Span({ node, ...props }: ComponentProps<'span'> & ExtraProps) {
  const citations = useContext(CitationsContext)
  const { dataType, dataCitationNumber } = node?.properties ?? {}
  // A missing number becomes the text "undefined" and fails the digit test, leaving a plain span.
  if (dataType !== 'citation-ref' || !/^\d+$/.test(String(dataCitationNumber))) return <span {...props} />
  const number = Number(dataCitationNumber)
  return (
    <PrepCitationPopover citationNumber={number} citations={citations.get(number) ?? []}>
      <span {...props}>[{number}]</span>
    </PrepCitationPopover>
  )
}

/** A page from outside belongs in the browser, never in this window. */
function Link({ href, children }: ComponentProps<'a'>) {
  // An address that fails the check leaves only the link's text.
  if (!isValidUrl(href)) return children
  return (
    <button
      type="button"
      role="link"
      title={href}
      className="cursor-pointer text-left text-link hover:underline"
      onClick={() => openInBrowser(href)}
    >
      {children}
    </button>
  )
}
