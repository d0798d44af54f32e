/*
 * Shows reasoning in two forms that share one scrolling text area. During the preview the area is
 * open and follows the newest text; later it sits inside a disclosure that is labelled with the
 * time taken.
 */
import { Brain } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import { cn } from '#packages/ui/index.ts'
import { PlainMarkdown } from '../markdown/chat-markdown.tsx'
import { formatSeconds } from '../message-text/tool-text.ts'
import type { ReasoningNode } from '../pipeline/render-nodes.ts'
import { RunningLabel, StepDisclosure, StepRow } from './step-row.tsx'
import { useMinVisibleStreaming } from './use-min-visible.ts'

/**
 * Fades the top and bottom 12 px, so that lines cut off by scrolling do not end abruptly.
 */
const MASK_STYLE = { maskImage: 'linear-gradient(transparent, black 12px, black calc(100% - 12px), transparent)' }

interface ReasoningBlockProps extends Pick<ReasoningNode, 'text' | 'state'> {
  /**
   * When it is missing or 0, the label is 'Thought process' without a time.
   */
  durationMs?: number
}

/** What the assistant thinks: a running preview, then one line that can be opened. */
export const ReasoningBlock = memo(function ReasoningBlock({ text, state, durationMs }: ReasoningBlockProps) {
  const isStreaming = state === 'streaming'
  // Decides the form only. Scrolling depends on isStreaming itself, so a preview that outlasts the
  // stream no longer jumps to its end.
  const showsPreview = useMinVisibleStreaming(isStreaming)
  return (
    <StepRow icon={Brain}>
      {showsPreview ? (
        <>
          <RunningLabel>Thinking…</RunningLabel>
          <Thoughts text={text} followsEnd={isStreaming} className="max-h-28" />
        </>
      ) : (
        <StepDisclosure
          chevronAt="end"
          aria-label="Toggle thought process"
          label={durationMs ? `Thought for ${formatSeconds(durationMs)}` : 'Thought process'}
        >
          <Thoughts text={text} className="max-h-40" />
        </StepDisclosure>
      )}
    </StepRow>
  )
})

function Thoughts({ text, followsEnd = false, className }: { text: string; followsEnd?: boolean; className: string }) {
  const area = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!followsEnd) return undefined
    // Waits for the next frame before it measures the height of the new text. If more text arrives
    // first, the cleanup cancels this frame and a new one is requested.
    const frame = requestAnimationFrame(() => area.current?.scrollTo({ top: area.current.scrollHeight }))
    return () => cancelAnimationFrame(frame)
  }, [text, followsEnd])
  return (
    <div ref={area} style={MASK_STYLE} className={cn('overflow-y-auto py-2', className)}>
      <PlainMarkdown text={text} className="text-table-cell" />
    </div>
  )
}
