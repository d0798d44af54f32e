/*
 * Draws a user's message at the right edge, with a chip for its annotations above the text. The
 * text is held to a few lines by a maximum height, and a button over it lifts that limit.
 */
import { ChevronDown } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { ChatAnnotation } from '#packages/chat-core/model/index.ts'
import { SentAnnotationsChip } from './sent-annotations-chip.tsx'

const USER_MESSAGE_MAX_LINES = 3

export function UserMessageBubble({ content, annotations }: { content: string; annotations: ChatAnnotation[] }) {
  // Blank text is left out when annotations stand for the message. With neither text nor
  // annotations the bubble is still drawn, so the message does not vanish from the list.
  return (
    <div className="flex flex-col items-end gap-1.5">
      {annotations.length > 0 && <SentAnnotationsChip annotations={annotations} />}
      {(content.trim() !== '' || annotations.length === 0) && <ClampedBubble content={content} />}
    </div>
  )
}

/** A long question shows its first lines until it is clicked. */
function ClampedBubble({ content }: { content: string }) {
  const text = useRef<HTMLParagraphElement>(null)
  const [overflows, setOverflows] = useState(false)
  const [isExpanded, setIsExpanded] = useState(false)
  // Nothing sets `isExpanded` back, so a message once opened stays open while it is mounted.
  const isClamped = overflows && !isExpanded
  // The observer reports once as soon as it starts, which gives the first measurement, and again
  // when the width changes the wrapping. It must start anew with new content: text growing from
  // three lines to four leaves the clamped box at the same size, so no resize would be reported.
  useEffect(() => {
    const sizes = new ResizeObserver(([entry]) => entry && setOverflows(entry.target.scrollHeight > entry.target.clientHeight))
    sizes.observe(text.current!)
    return () => sizes.disconnect()
  }, [content])

  return (
    <div className="relative max-w-[85%] overflow-hidden rounded-2xl bg-toggle-selected px-3.5 py-2">
      <p
        ref={text}
        style={{ maxHeight: isExpanded ? undefined : `${USER_MESSAGE_MAX_LINES}lh` }}
        className="own-direction overflow-hidden wrap-anywhere whitespace-pre-wrap select-text"
      >
        {content}
      </p>
      {isClamped && (
        <button
          type="button"
          aria-label="Show the whole message"
          onClick={() => setIsExpanded(true)}
          className="absolute inset-0 flex items-end justify-center bg-linear-to-t from-toggle-selected from-15% to-transparent to-60% text-secondary outline-none hover:text-primary focus-visible:text-link"
        >
          <ChevronDown aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}
