import { CitationBody } from './citation-body.tsx'
import { CitationPopover, type CitationReference } from './citation-popover.tsx'
import type { PlacementRule } from './popover-position.ts'

const RULE: PlacementRule = { gap: 0, onTie: 'below' }

/** Shows the meetings, mails and web pages that a point of the preparation comes from. */
export function PrepCitationPopover({ citationNumber, citations, isOpen, children }: CitationReference) {
  if (citations.length === 0) return children
  return (
    <CitationPopover
      citationNumber={citationNumber}
      isOpen={isOpen}
      rule={RULE}
      renderSources={(close) => citations.map((citation) => <CitationBody key={citation.id} citation={citation} onLeave={close} />)}
    >
      {children}
    </CitationPopover>
  )
}
