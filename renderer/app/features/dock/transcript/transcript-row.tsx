/*
 * Draws one transcript line, its speaker's name where a run begins, and its time on hover, focus
 * or selection. The row holds no selection of its own: a click reports its key or null upwards,
 * and isSelected comes back as a prop, which also brings the copy button. It is memoised, so a
 * change reaches just the rows whose props differ.
 */
import { Check, Copy } from 'lucide-react'
import { memo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { formatTranscriptEntryForCopy, formatTranscriptTimestamp, type TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'
import { copyToClipboard } from '../../../base/clipboard/copy-to-clipboard.ts'
import { useJustCopied } from '../../../base/clipboard/use-just-copied.ts'
import { HighlightedTranscriptText } from './highlighted-transcript-text.tsx'

interface TranscriptRowProps {
  entry: TranscriptDisplayEntry
  /**
   * The neighbour in the filtered list, so during a search a run is judged by the lines that
   * matched.
   */
  previous: TranscriptDisplayEntry | undefined
  hasTimeMarker: boolean
  query: string
  readOnly: boolean
  isTabStop: boolean
  isSelected: boolean
  /**
   * Handed back through onSelect instead of being bound in a closure per row, so onSelect stays
   * the same function and memo can skip the row.
   */
  rowKey: string
  /** Told the row's key, or null when it is selected no longer. */
  onSelect: (rowKey: string | null) => void
}

/** One line as a speech bubble: the user's own at the right, the others' at the left under their names. */
export const TranscriptRow = memo(function TranscriptRow({
  entry,
  previous,
  hasTimeMarker,
  query,
  readOnly,
  isTabStop,
  isSelected,
  rowKey,
  onSelect
}: TranscriptRowProps) {
  const { speaker, text, isSelf, isFinal } = entry
  // For the speakers A, A, B, a new run starts at the first and third lines. The extra space on
  // top also needs a previous line, so the list does not open with the wider gap.
  const startsRun = !previous || previous.speaker !== speaker
  const time = formatTranscriptTimestamp(entry.at)
  // The time must follow the button as a sibling, because the peer classes react just to an
  // earlier one. The reversed row still shows it left of the user's own bubble.
  return (
    <div className={cn('flex flex-col gap-1 pt-1.5', isSelf ? 'items-end' : 'items-start', startsRun && previous && 'pt-3')}>
      {hasTimeMarker && time && <p className="self-center py-1 text-x-small text-secondary tabular-nums">{time}</p>}
      {startsRun && isSelf && <p className="sr-only">{translate('desktop:transcriptList.you', 'You')}</p>}
      {startsRun && !isSelf && speaker && (
        <p className="max-w-[85%] truncate px-1 text-x-small font-medium text-secondary">
          <HighlightedTranscriptText text={speaker} query={query} />
        </p>
      )}
      <div className={cn('flex w-full items-end gap-2', isSelf && 'flex-row-reverse')}>
        <button
          type="button"
          disabled={readOnly}
          tabIndex={isTabStop ? 0 : -1}
          aria-expanded={isSelected}
          onClick={() => onSelect(isSelected ? null : rowKey)}
          className={cn(
            'peer own-direction max-w-[85%] min-w-0 rounded-xl border px-3 py-1.5 text-start text-x-small/[1.125rem] wrap-break-word whitespace-pre-wrap select-text',
            'ring-(--border-focus) outline-none focus-visible:border-focus disabled:cursor-text',
            isSelf ? 'border-transparent bg-tertiary' : 'bg-primary',
            !isFinal && 'text-secondary italic',
            isSelected && 'ring-2'
          )}
        >
          <HighlightedTranscriptText text={text} query={query} />
        </button>
        {!isSelected && (
          <span className="hidden pb-2 text-x-small whitespace-nowrap text-secondary tabular-nums peer-hover:inline peer-focus-visible:inline">
            {time}
          </span>
        )}
      </div>
      {isSelected && (
        <div className="flex items-center gap-1 px-1 text-x-small text-secondary tabular-nums">
          {time}
          <CopyLineButton entry={entry} />
        </div>
      )}
    </div>
  )
})

function CopyLineButton({ entry }: { entry: TranscriptDisplayEntry }) {
  // markCopied is called only once the copy has succeeded. The state belongs to this button, which
  // goes when the line is deselected.
  const [isJustCopied, markCopied] = useJustCopied()
  const copy = () => {
    // The user has been told of a failure.
    copyToClipboard(formatTranscriptEntryForCopy(entry), { itemName: 'Transcript line' }).then(markCopied, () => {})
  }
  return (
    <IconButton
      variant="ghost"
      size="xs"
      icon={isJustCopied ? Check : Copy}
      aria-label={isJustCopied ? 'Transcript line copied' : 'Copy transcript line'}
      onClick={copy}
    />
  )
}
