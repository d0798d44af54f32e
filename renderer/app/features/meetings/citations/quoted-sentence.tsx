import { Badge } from '#packages/ui/index.ts'
import { formatTimestamp } from '../../../base/time/format-timestamp.ts'
import type { CitationSource } from './citation-map.ts'

/** A sentence of a transcript, with when it was said and by whom, as far as that is known. */
export function QuotedSentence({ source: { content, speaker, startTimestampMs } }: { source: CitationSource }) {
  return (
    <div>
      <p>{content}</p>
      {(startTimestampMs > 0 || speaker) && (
        <p className="mt-1.5 flex items-center gap-2 text-x-small text-secondary">
          {startTimestampMs > 0 && (
            <Badge variant="secondary" className="tabular-nums">
              {formatTimestamp(startTimestampMs)}
            </Badge>
          )}
          {speaker}
        </p>
      )}
    </div>
  )
}
