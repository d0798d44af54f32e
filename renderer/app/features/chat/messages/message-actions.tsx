/*
 * Draws the two rating buttons and the copy button of an answer. A press shows its rating at once,
 * then saves it, and goes back to the earlier one if saving fails. Only after that step has
 * succeeded are the vote tracked and the parent told through `onRatingChange`.
 */
import { Check, Copy, ThumbsDown, ThumbsUp } from 'lucide-react'
import { useState } from 'react'
import type { UIMessage } from '#packages/chat-core/model/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'
import { copyToClipboard } from '../../../base/clipboard/copy-to-clipboard.ts'
import { useJustCopied } from '../../../base/clipboard/use-just-copied.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { trackMessageVoted } from '../chat-events.ts'
import { extractPlainText } from '../message-text/message-text.ts'
import { useChatMessageRating, type Rating, type RatingChange } from './use-chat-message-rating.ts'

const COPIED_MS = 2000
const ACTION = 'rounded-full text-secondary [&_svg]:size-3.5'
const RATINGS = [
  { rating: 'positive', icon: ThumbsUp, word: 'helpful', filled: 'text-success enabled:hover:text-success' },
  { rating: 'negative', icon: ThumbsDown, word: 'unhelpful', filled: 'text-error enabled:hover:text-error' }
] as const

interface MessageActionsProps {
  message: UIMessage
  initialRating?: string
  onRatingChange?: RatingChange
}

/** Rating and copying, under a finished answer. */
export function MessageActions({ message, initialRating, onRatingChange }: MessageActionsProps) {
  // Undefined until the user's first press.
  const [chosen, setChosen] = useState<string | null>()
  // Null and undefined differ here: null is a rating the user has cleared. With an initial
  // 'positive', pressing the same thumb sets null, and falling back on null too would bring the
  // old rating straight back.
  const current = chosen === undefined ? (initialRating ?? null) : chosen
  const { submitRating, isLoading } = useChatMessageRating()
  // Set only once the copy has succeeded; a rejected copy leaves the icon and label as they were.
  const [isCopied, markCopied] = useJustCopied(COPIED_MS)

  // The choice is set before the first await, so the button answers the press without waiting for
  // the network. A null rating skips the submit and goes on to the tracking and the callback.
  const rate = async (rating: Rating | null) => {
    setChosen(rating)
    try {
      if (rating) await submitRating({ messageId: message.id, isPositive: rating === 'positive' })
    } catch {
      // `current` still holds the value from the render in which the button was pressed, which is
      // the one to return to. Returning here also keeps a failed vote from being tracked or
      // reported.
      return setChosen(current)
    }
    trackMessageVoted({ message_id: message.id, rating: rating ?? 'cleared' })
    onRatingChange?.(message.id, rating)
  }

  return (
    <div data-leaves-keyboard className="-mt-1 -ml-1 flex gap-0.5">
      {RATINGS.map(({ rating, icon, word, filled }) => {
        // An initial rating that is neither of the two words leaves both buttons unpressed.
        const isActive = rating === current
        return (
          <IconButton
            key={rating}
            icon={icon}
            variant="ghost"
            size="sm"
            aria-label={isActive ? `Remove ${word} rating` : `Rate ${word}`}
            aria-pressed={isActive}
            disabled={isLoading}
            onClick={() => detach(rate(isActive ? null : rating), 'rate an answer')}
            className={cn(ACTION, isActive && [filled, '[&_svg]:fill-current'])}
          />
        )
      })}
      <IconButton
        icon={isCopied ? Check : Copy}
        variant="ghost"
        size="sm"
        aria-label={isCopied ? 'Copied' : 'Copy message'}
        onClick={() => void copyToClipboard(extractPlainText(message)).then(markCopied, () => {})}
        className={ACTION}
      />
    </div>
  )
}
