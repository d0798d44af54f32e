/*
 * Turns live entries into speakers' turns and shows them in a scrolling list. The turns are also
 * what `useFollowNewest` watches, and it tells in return whether the reader is at the bottom and
 * how to get back there. The last turn stands out most, the one before it less, and older ones are
 * dimmest.
 */
import { ArrowDown } from 'lucide-react'
import { useMemo, useRef, useState, type UIEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { formatTranscriptTimestamp, inSpokenOrder, mergeTranscriptEntries, useFollowNewest } from '#packages/transcript-view/index.ts'
import { Button } from '#packages/ui/index.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { toTurns, type TranscriptTurn } from './to-turns.ts'

/** The latest turns of the talk. It follows them, unless the reader has scrolled back. */
export function NubTranscriptFeed({ entries, emptyLabel }: { entries: LiveTranscriptEntry[] | undefined; emptyLabel: string }) {
  // The order of steps matters: `toTurns` joins only neighbours, so the entries must be in spoken
  // order before they reach it. Missing entries count as an empty list, and both lead to
  // `emptyLabel`.
  const turns = useMemo(() => toTurns(mergeTranscriptEntries([], inSpokenOrder(entries ?? []))), [entries])
  const scroller = useRef<HTMLDivElement>(null)
  const { isAtBottom, onScroll, scrollToLatest } = useFollowNewest(scroller, { entries: turns })
  // Turns on the 24-pixel fade at the top edge. At the very top nothing lies above, so the first
  // line is drawn unfaded.
  const [hasHistoryAbove, setHistoryAbove] = useState(false)

  // The scroller has one handler for two needs. The hook's own `onScroll` must still be called, or
  // it would not hear through this handler that the reader has scrolled.
  function noteScroll(event: UIEvent): void {
    onScroll(event)
    setHistoryAbove(event.currentTarget.scrollTop > 0)
  }

  // The list's automatic top margin pushes a few short turns down to the bottom edge; once they
  // overflow, it shrinks to nothing and the list scrolls.
  return (
    <div className="relative min-h-24 flex-1">
      <div
        ref={scroller}
        tabIndex={0}
        data-history-above={hasHistoryAbove}
        className="absolute inset-0 flex flex-col overflow-y-auto px-4 pb-3 outline-none data-[history-above=true]:mask-t-from-[calc(100%-24px)]"
        onScroll={noteScroll}
      >
        {turns.length === 0 ? (
          <p className="m-auto text-secondary">{emptyLabel}</p>
        ) : (
          <ol className="mt-auto space-y-3 text-placeholder *:last:text-primary *:nth-last-2:text-secondary">
            {turns.map((turn) => (
              <Turn key={turn.key} turn={turn} />
            ))}
          </ol>
        )}
      </div>
      {!isAtBottom && (
        <Button
          variant="outline"
          size="icon"
          aria-label={translate('desktop:recordingNub.jumpToLatest', 'Jump to latest')}
          className="absolute bottom-2 left-1/2 size-7 -translate-x-1/2 rounded-full"
          onClick={scrollToLatest}
        >
          <ArrowDown aria-hidden />
        </Button>
      )}
    </div>
  )
}

/**
 * Interim words follow the final ones in italics, with a space only when both are there: "Hello"
 * and "there" read "Hello there", while interim text alone has no leading gap.
 */
function Turn({ turn: { speaker, at, finalText, interimText } }: { turn: TranscriptTurn }) {
  const time = formatTranscriptTimestamp(at)
  return (
    <li>
      <p className="text-x-small">
        <span className="font-medium">{speaker}</span>
        {time && <span className="text-placeholder"> · {time}</span>}
      </p>
      <p className="own-direction wrap-break-word">
        {finalText}
        {finalText && interimText && ' '}
        {interimText && <i className="text-placeholder">{interimText}</i>}
      </p>
    </li>
  )
}
