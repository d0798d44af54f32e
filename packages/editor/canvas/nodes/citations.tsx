import { createContext, use, useMemo, type ComponentType, type ReactNode } from 'react'

export interface CitationPopoverProps<Citation> {
  citationNumber: number
  citations: Citation[]
  /** Enter was pressed on the number. */
  isOpen?: boolean
  /** The number, as it stands in the text. */
  children: ReactNode
}

interface Citations<Citation> {
  citations: ReadonlyMap<number, Citation[]>
  showCitations: boolean
  /** Wraps each number that has citations. */
  PopoverWrapper?: ComponentType<CitationPopoverProps<Citation>>
}

const NO_CITATIONS = new Map<number, never[]>()

const CitationsContext = createContext<Citations<unknown>>({ citations: NO_CITATIONS, showCitations: true })

export const useCitations = () => use(CitationsContext)

/** Tells the citation references of the editors under it what their numbers stand for. */
export function CitationsProvider<Citation>({
  citations = NO_CITATIONS,
  showCitations = true,
  PopoverWrapper,
  children
}: Partial<Citations<Citation>> & { children: ReactNode }) {
  // The editor only hands the records on to the popover that came with them.
  const value = useMemo(
    () => ({ citations, showCitations, PopoverWrapper }) as Citations<unknown>,
    [citations, showCitations, PopoverWrapper]
  )
  return <CitationsContext value={value}>{children}</CitationsContext>
}
