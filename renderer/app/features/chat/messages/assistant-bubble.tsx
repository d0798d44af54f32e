import { useEffect, useMemo, useRef } from 'react'
import type { UIMessage } from '#packages/chat-core/model/index.ts'
import { announce, cn } from '#packages/ui/index.ts'
import { useDeferredToolsContext } from '../approvals/deferred-tools-context.ts'
import { ChatMarkdown } from '../markdown/chat-markdown.tsx'
import { getInstantAck, processAssistantMessage } from '../pipeline/process-assistant-message.ts'
import { renderNode } from '../steps/render-node.tsx'
import { MessageActions } from './message-actions.tsx'
import type { RatingChange } from './use-chat-message-rating.ts'
import { useReasoningDurations } from './use-reasoning-durations.ts'

export interface AssistantBubbleProps {
  message: UIMessage
  chatId: string | null
  /** Whether the turn that is under way writes this very message. */
  isStreaming: boolean
  /** Of the whole chat. Only the latest answer shows it. */
  isCompacting: boolean
  isLatestAnswer: boolean
  initialRating?: string
  onRatingChange?: RatingChange
}

export function AssistantBubble({
  message,
  chatId,
  isStreaming,
  isCompacting,
  isLatestAnswer,
  initialRating,
  onRatingChange
}: AssistantBubbleProps) {
  const showsCompacting = isCompacting && isLatestAnswer
  const { pendingApprovals, pendingExternal } = useDeferredToolsContext() ?? {}
  const waitsForUser = isLatestAnswer && Boolean(pendingApprovals ?? pendingExternal)
  const { renderSequence, messageParts } = useMemo(
    () => processAssistantMessage(message, isStreaming, { isCompacting: showsCompacting, waitsForUser }),
    [message, isStreaming, showsCompacting, waitsForUser]
  )
  const context = { chatId, messageId: message.id, getReasoningDuration: useReasoningDurations(renderSequence) }
  const acknowledgement = getInstantAck(messageParts)

  const showsActions = !isStreaming && !isCompacting && !waitsForUser && renderSequence.some(({ kind }) => kind === 'text')

  const bubble = useRef<HTMLDivElement>(null)
  const toldCount = useRef(0)
  useEffect(() => {
    const element = bubble.current!
    const texts = () => [...element.querySelectorAll<HTMLElement>(':scope > .markdown')]
    if (!isStreaming) {
      // An approval has the same answer go on.
      toldCount.current = texts().length
      return undefined
    }
    return () => {
      // As it reads, not as it was written. An answer that goes from the screen with its chat is told of by a notice.
      const news = texts().slice(toldCount.current)
      if (element.isConnected) announce(news.map(({ innerText }) => innerText).join('\n'))
    }
  }, [isStreaming])

  return (
    // A step that Stop has cut off never ends, and would shimmer for good.
    <div ref={bubble} className={cn('flex flex-col gap-2.5', !isStreaming && !showsCompacting && '[&_.text-shimmer]:animate-none')}>
      {acknowledgement && <ChatMarkdown text={acknowledgement.text} />}
      {renderSequence.map((node, place) => renderNode(node, `${message.id}-${place}`, context))}
      {showsActions && <MessageActions message={message} initialRating={initialRating} onRatingChange={onRatingChange} />}
    </div>
  )
}
