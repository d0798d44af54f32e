/*
 * Gathers the transcript sentences of all citations behind one number and hands them to
 * CitationPopover as a render function. With no sentence to show, the number stays plain text.
 */
import { formatTimestamp } from '../../../base/time/format-timestamp.ts'
import { CitationPopover, type CitationReference } from './citation-popover.tsx'
import type { PlacementRule } from './popover-position.ts'

/**
 * Taken off both sides alike, so it never changes which side is roomier, only how tall the popover
 * may grow.
 */
const POPOVER_GAP_PX = 4
const RULE: PlacementRule = { gap: POPOVER_GAP_PX, onTie: 'above' }

/** Shows the place in the transcript that a point of the summary comes from. */
export function SummaryCitationPopover({ citationNumber, citations, isOpen, children }: CitationReference) {
  const sources = citations.flatMap((citation) => citation.sources)
  if (sources.length === 0) return children

  // A start of 0 also stands for an unknown time, so it shows as 0:00 beside a speaker and is left
  // out without one.
  const renderSources = () =>
    sources.map(({ content, speaker, startTimestampMs }, index) => (
      <div key={index}>
        <p>{content}</p>
        {(startTimestampMs > 0 || speaker) && (
          <p className="mt-1.5 flex gap-2 text-x-small text-secondary">
            <span className="tabular-nums">{formatTimestamp(startTimestampMs)}</span>
            {speaker}
          </p>
        )}
      </div>
    ))
  return (
    <CitationPopover citationNumber={citationNumber} isOpen={isOpen} rule={RULE} renderSources={renderSources}>
      {children}
    </CitationPopover>
  )
}
