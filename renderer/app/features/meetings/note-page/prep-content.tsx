import { createContext, useContext, type ComponentProps } from 'react'
import Markdown, { type Components, type ExtraProps, type Options } from 'react-markdown'
import rehypeRaw from 'rehype-raw'
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import { cn } from '#packages/ui/index.ts'
import type { CitationMap } from '../citations/citation-map.ts'
import { PrepCitationPopover } from '../citations/prep-citation-popover.tsx'
import { isValidUrl, openInBrowser } from '../citations/web-address.ts'

const prepSanitizeSchema: typeof defaultSchema = {
  ...defaultSchema,
  attributes: { ...defaultSchema.attributes, span: [...(defaultSchema.attributes?.span ?? []), 'dataType', 'dataCitationNumber'] }
}

const REMARK_PLUGINS = [remarkGfm]
const REHYPE_PLUGINS: Options['rehypePlugins'] = [rehypeRaw, [rehypeSanitize, prepSanitizeSchema]]
const COMPONENTS: Components = { span: Span, a: Link, table: Table }

const READING_STYLE = cn(
  'space-y-3 text-small wrap-anywhere select-text [&_strong]:font-medium',
  '[&_:is(h1,h2,h3)]:font-medium [&_:is(h1,h2,h3):not(:first-child)]:mt-6 [&_h1]:text-x-large [&_h2]:text-large',
  '[&_:is(ul,ol)]:space-y-1 [&_:is(ul,ol)]:pl-5 [&_ol]:list-decimal [&_ul]:list-disc',
  '[&_:is(th,td)]:px-3 [&_:is(th,td)]:py-2 [&_tbody_tr]:border-t [&_th]:text-left [&_th]:font-medium [&_thead]:bg-secondary'
)

const NO_CITATIONS: CitationMap = new Map()
const CitationsContext = createContext(NO_CITATIONS)

/** A preparation to read, with the sources behind its references. */
export function PrepContent({ content, citations = NO_CITATIONS }: { content: string; citations?: CitationMap }) {
  return (
    <CitationsContext value={citations}>
      <div className={READING_STYLE}>
        <Markdown remarkPlugins={REMARK_PLUGINS} rehypePlugins={REHYPE_PLUGINS} components={COMPONENTS}>
          {content}
        </Markdown>
      </div>
    </CitationsContext>
  )
}

function Span({ node, ...props }: ComponentProps<'span'> & ExtraProps) {
  const citations = useContext(CitationsContext)
  const { dataType, dataCitationNumber } = node?.properties ?? {}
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

function Table({ children }: ComponentProps<'table'>) {
  return (
    <div className="overflow-x-auto rounded-card border">
      <table className="w-full text-table-cell">{children}</table>
    </div>
  )
}
