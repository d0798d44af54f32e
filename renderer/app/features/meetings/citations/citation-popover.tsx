import { useEffect, useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { announce, cn, isTextField, PORTALLED_OVERLAY_LAYER_CLASS } from '#packages/ui/index.ts'
import type { CitationRefData } from './citation-map.ts'
import { getPopoverPosition, type PlacementRule, type PopoverPosition } from './popover-position.ts'

/** What a document tells the popover that it puts around a reference. */
export interface CitationReference {
  citationNumber: number
  citations: CitationRefData[]
  /** Shows the sources also without the pointer. */
  isOpen?: boolean
  /** The reference's own text. */
  children: ReactNode
}

interface CitationPopoverProps extends Omit<CitationReference, 'citations'> {
  rule: PlacementRule
  /** One block for each source. */
  renderSources: (close: () => void) => ReactNode
}

/** Shows the sources of a reference while the pointer rests on the reference or on them, or a key has opened them. */
export function CitationPopover({ citationNumber, isOpen = false, rule, renderSources, children }: CitationPopoverProps) {
  const trigger = useRef<HTMLSpanElement>(null)
  const [isHovered, setIsHovered] = useState(false)
  /** False while the reference has only come under a pointer that rests, with its page or by scrolling. */
  const isPointedAt = useRef(false)
  const position = usePosition(trigger, isOpen || isHovered, rule)
  useEffect(() => {
    if (!isHovered) return
    const close = (event: KeyboardEvent) => {
      const { key, target } = event
      // The text around the reference takes each Escape, and does nothing by it.
      const isForOther = isTextField(target) ? !(target as Element).contains(trigger.current) : event.defaultPrevented
      if (key !== 'Escape' || !isPointedAt.current || isForOther) return
      // Or the same key would also leave the page.
      event.preventDefault()
      setIsHovered(false)
    }
    document.addEventListener('keydown', close)
    return () => document.removeEventListener('keydown', close)
  }, [isHovered])

  return (
    // The popover is a child of this for the pointer, wherever it is drawn.
    <span
      ref={trigger}
      className="relative cursor-pointer text-link before:absolute before:-inset-x-1 before:-top-2 before:bottom-0"
      onMouseEnter={() => {
        isPointedAt.current = false
        setIsHovered(true)
      }}
      onMouseMove={() => {
        isPointedAt.current = true
      }}
      onMouseLeave={() => setIsHovered(false)}
    >
      {children}
      {position &&
        createPortal(
          <div
            role="presentation"
            className={cn(
              'fixed flex -translate-x-1/2 flex-col',
              position.placement === 'above' ? '-translate-y-full pb-1' : 'pt-1',
              PORTALLED_OVERLAY_LAYER_CLASS
            )}
            style={{ top: position.top, left: position.left, width: position.width, maxHeight: position.maxHeight }}
            // Selecting a quotation is no press on the note around the reference.
            onMouseDown={(event) => event.stopPropagation()}
          >
            <div className="flex min-h-0 flex-col overflow-hidden rounded-container border bg-primary text-table-cell text-primary shadow-lg">
              <div className="border-b px-3 py-2 text-x-small font-medium text-secondary">
                {translate('desktop:citations.source', 'Source {{number}}', { number: citationNumber })}
              </div>
              <section
                ref={isOpen ? readOut : undefined}
                tabIndex={0}
                aria-label={translate('desktop:citations.sources', 'Citation {{number}} sources', { number: citationNumber })}
                className="min-h-0 divide-y divide-(--border-default) overflow-y-auto px-3 wrap-anywhere outline-none select-text *:py-2.5"
              >
                {renderSources(() => setIsHovered(false))}
              </section>
            </div>
          </div>,
          document.body
        )}
    </span>
  )
}

/** The keyboard stays with the reference, so that a screen reader would not come here by itself. */
function readOut(sources: HTMLElement | null): void {
  if (sources) announce(sources.innerText)
}

/** Follows the trigger while the popover is open. */
function usePosition(trigger: RefObject<HTMLElement | null>, isOpen: boolean, rule: PlacementRule): PopoverPosition | undefined {
  const [position, setPosition] = useState<PopoverPosition>()
  useLayoutEffect(() => {
    const element = trigger.current
    if (!isOpen || !element) return
    const place = () => setPosition(getPopoverPosition(element.getBoundingClientRect(), window, rule))
    place()
    const closing = new AbortController()
    for (const event of ['resize', 'scroll']) window.addEventListener(event, place, { capture: true, signal: closing.signal })
    return () => closing.abort()
  }, [trigger, isOpen, rule])
  return isOpen ? position : undefined
}
