/*
 * Lets the user move between a meeting's recordings by arrow buttons, chips or arrow keys. All
 * three work on one choice, the list with its active index and select function, which the caller
 * owns; the only state held here is whether the strip of chips overflows. The carousel creates the
 * ref to that strip and shares it with the chips, so that both can find a chip by its position.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode, type RefObject } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { recordingText } from './recording-card-header.tsx'
import { formatRecordingStart, formatRecordingTime } from './time-texts.ts'

/**
 * Any other key gives undefined, which the key handler takes as no step.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 }
/** If the page scrolled too, the header's arrows would slip from under the pointer in a low window. */
const WITHIN_STRIP = { block: 'nearest', inline: 'nearest', container: 'nearest' } as const

/**
 * activeIndex and the argument of select count from 0, while the texts add one: index 1 of three
 * recordings reads "2 / 3".
 */
export interface RecordingChoice {
  recordings: RecordingIndexEntry[]
  activeIndex: number
  select: (index: number) => void
}

/** The arrows of the header, with the position between them. */
export function RecordingCarouselControls({ recordings, activeIndex, select }: RecordingChoice) {
  return (
    <div className="flex items-center gap-1">
      <IconButton
        icon={ChevronLeft}
        variant="ghost"
        size="sm"
        aria-label={translate('desktop:meetingMediaPreview.previous', 'Previous recording')}
        disabled={activeIndex === 0}
        onClick={() => select(activeIndex - 1)}
      />
      <span aria-live="polite" className="text-caption text-secondary tabular-nums">{`${activeIndex + 1} / ${recordings.length}`}</span>
      <IconButton
        icon={ChevronRight}
        variant="ghost"
        size="sm"
        aria-label={translate('desktop:meetingMediaPreview.next', 'Next recording')}
        disabled={activeIndex === recordings.length - 1}
        onClick={() => select(activeIndex + 1)}
      />
    </div>
  )
}

/** Holds the cards; where there are several, with a chip for each and the arrow keys. */
export function RecordingCarousel({ children, ...choice }: RecordingChoice & { children: ReactNode }) {
  const { recordings, activeIndex, select } = choice
  const strip = useRef<HTMLDivElement>(null)

  // Sits on the whole group, so it also hears keys that bubble up from inside the cards.
  function handleCarouselKeyDown(event: KeyboardEvent): void {
    const from = event.target as HTMLElement
    // The choice does not wrap around: ArrowLeft on the first recording looks for index -1, finds
    // no entry and leaves the key alone.
    const step = KEY_STEPS[event.key]
    // A video seeks by the same keys.
    if (!step || from.matches('video, input') || !recordings[activeIndex + step]) return
    // Called only when the choice really moves, so that the arrow key does not scroll as well.
    event.preventDefault()
    select(activeIndex + step)
    // Focus follows the choice only if it was on a chip. The next chip already exists, and focus()
    // reaches it even though its tabIndex is still -1 until the next render.
    if (from.matches('[role="tab"]')) chipAt(strip, activeIndex + step)?.focus()
  }

  // A single recording gets a plain group, without the carousel role description, the label or the
  // chips.
  const isCarousel = recordings.length > 1
  const label = translate('desktop:meetingMediaPreview.carouselLabel', 'Meeting recordings')
  return (
    <div role="group" {...(isCarousel && { 'aria-roledescription': 'carousel', 'aria-label': label })} onKeyDown={handleCarouselKeyDown}>
      {children}
      {isCarousel && <RecordingChips {...choice} strip={strip} />}
    </div>
  )
}

function RecordingChips({ recordings, activeIndex, select, strip }: RecordingChoice & { strip: RefObject<HTMLDivElement | null> }) {
  const [isOverflowing, setIsOverflowing] = useState(false)
  // Both the strip and its chips are observed, as a narrower window and a longer chip text can
  // each change the answer. Content 500 pixels wide in a strip of 400 overflows; equal widths do
  // not. A new list means new chips, so the observer is then set up again.
  useEffect(() => {
    const element = strip.current
    if (!element) return
    const observer = new ResizeObserver(() => setIsOverflowing(element.scrollWidth > element.clientWidth))
    for (const observed of [element, ...recordings.flatMap((_, index) => chipAt(strip, index) ?? [])]) observer.observe(observed)
    return () => observer.disconnect()
  }, [strip, recordings])
  // A folded strip has no width: it overflows, and can be scrolled, only once it is shown.
  useEffect(() => {
    // Without overflow every chip is in view already. When overflow begins, the effect runs again
    // and brings the active chip into sight.
    if (isOverflowing) chipAt(strip, activeIndex)?.scrollIntoView(WITHIN_STRIP)
  }, [strip, activeIndex, isOverflowing])

  return (
    <div
      ref={strip}
      role="tablist"
      aria-label={translate('desktop:meetingMediaPreview.chipsLabel', 'Choose recording')}
      data-overflowing={isOverflowing || undefined}
      className="flex scroll-px-3 gap-1.5 overflow-x-auto border-t px-3 py-2 data-overflowing:pb-3"
    >
      {recordings.map(({ sessionId, createdAt }, index) => (
        <button
          key={sessionId}
          type="button"
          role="tab"
          aria-selected={index === activeIndex}
          tabIndex={index === activeIndex ? 0 : -1}
          title={formatRecordingStart(createdAt)}
          onClick={() => select(index)}
          className={cn(
            'h-6 shrink-0 rounded-control border px-2 text-chip outline-none focus-visible:border-focus',
            index === activeIndex ? 'border-transparent bg-toggle-selected font-medium' : 'text-secondary hover:bg-toggle-hover'
          )}
        >
          {`${recordingText()} ${index + 1} · ${formatRecordingTime(createdAt)}`}
        </button>
      ))}
    </div>
  )
}

/**
 * Relies on the strip's children being the chips alone, in the order of the recordings; another
 * element among them would shift the positions. Gives undefined before the strip is mounted and
 * for an index out of range.
 */
function chipAt(strip: RefObject<HTMLElement | null>, index: number): HTMLElement | undefined {
  return strip.current?.children[index] as HTMLElement | undefined
}
