import { ArrowUp, Square } from 'lucide-react'
import { memo, useLayoutEffect, useRef, useState, type KeyboardEvent, type MouseEvent } from 'react'
import { Button, cn, isComposing, Textarea, type IconView } from '#packages/ui/index.ts'
import { returnWords, sendWords, useUnsentWords, writeWords } from '../../chat-state/unsent-words.ts'
import { DOCK_CONTROL_HEIGHT_CLASS, DOCK_CONTROL_RADIUS_CLASS } from '../../dock-state/dock-layout.ts'
import { MeetingContextRow, type ComposerMeetingContext } from './meeting-context-row.tsx'

const CHAT_COMPOSER_SURFACE_CLASS = 'border border-input-border-default bg-primary shadow-xs'
const CHAT_COMPOSER_COMPACT_HEIGHT_CLASS = DOCK_CONTROL_HEIGHT_CLASS
const SINGLE_LINE_HEIGHT = 20
/** The round button and the gap before it. */
const TRAILING_CONTROL_WIDTH = 36

interface ChatInputProps {
  /** Under which name the unsent text outlives the composer. */
  name: string
  onSend: (text: string) => void
  onStop?: () => void
  isStreaming?: boolean
  /** Nothing can be sent now. What is typed waits, as it does during an answer. */
  disabled?: boolean
  /** The composer takes the place of something that had the keyboard, such as an approval or another chat's composer. */
  takesLostFocus?: boolean
  placeholder?: string
  meetingContext?: ComposerMeetingContext | null
  showMeetingContext?: boolean
  appearance?: 'standalone' | 'integrated'
  shortcut?: { label: string; icon: IconView; onClick: () => void } | null
}

/** Where the user writes to the assistant. */
export const ChatInput = memo(function ChatInput({
  name,
  onSend,
  onStop,
  isStreaming = false,
  disabled = false,
  takesLostFocus = false,
  placeholder = 'Ask anything',
  meetingContext,
  showMeetingContext = true,
  appearance = 'standalone',
  shortcut
}: ChatInputProps) {
  const text = useUnsentWords(({ written }) => written[name] ?? '')
  const field = useRef<HTMLTextAreaElement>(null)
  const [isExpanded, setIsExpanded] = useState(false)
  useLayoutEffect(() => setIsExpanded(needsMoreLines(field.current!, text)), [text])
  useLayoutEffect(() => {
    // Whoever comes back to unsent text goes on at its end.
    field.current!.selectionStart = field.current!.value.length
  }, [])
  useLayoutEffect(() => {
    if (takesLostFocus && document.activeElement === document.body) field.current?.focus({ preventScroll: true })
  }, [takesLostFocus])

  const isEmpty = text.trim() === ''
  const canSend = !isEmpty && !isStreaming && !disabled
  const showsStop = isStreaming && isEmpty && onStop !== undefined
  const meetingRow = showMeetingContext && meetingContext

  const send = () => {
    if (!canSend) return
    const words = sendWords(name)
    try {
      onSend(words)
    } catch (error) {
      returnWords(name, words)
      throw error
    }
  }
  /** The button may go with its press, and whoever has pressed it writes on. */
  const pressed = (act: () => void) => () => {
    act()
    field.current?.focus()
  }
  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.metaKey || event.ctrlKey || isComposing(event)) return
    event.preventDefault()
    send()
  }
  const focusField = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('button, [role="button"], a, input, textarea, select')) field.current?.focus()
  }

  return (
    <div
      onClick={focusField}
      className={cn(
        '@container grid cursor-text grid-cols-[minmax(0,1fr)_auto] items-center gap-x-2 py-2.25 pr-2.25 pl-4 transition-[height] duration-200 [interpolate-size:allow-keywords]',
        CHAT_COMPOSER_SURFACE_CLASS,
        DOCK_CONTROL_RADIUS_CLASS,
        appearance === 'standalone' && 'shadow-md',
        !isExpanded && !meetingRow && CHAT_COMPOSER_COMPACT_HEIGHT_CLASS
      )}
    >
      {meetingRow && <MeetingContextRow {...meetingRow} />}
      <Textarea
        ref={field}
        variant="ghost"
        rows={1}
        aria-label="Ask Kiroa"
        placeholder={placeholder}
        value={text}
        data-expanded={isExpanded}
        onChange={({ target }) => writeWords(name, target.value)}
        onKeyDown={sendOnEnter}
        className="own-direction my-1 field-sizing-content max-h-[50vh] min-h-5 resize-none rounded-none p-0 text-small placeholder-shown:max-h-5 placeholder-shown:overflow-hidden data-[expanded=true]:col-span-2"
      />
      <div className="col-start-2 flex">
        {shortcut && isEmpty && !isStreaming ? (
          // In a small window it leaves the room to the question.
          <Button variant="outline" size="sm" onClick={pressed(shortcut.onClick)} className="rounded-full @max-xs:hidden">
            <shortcut.icon aria-hidden />
            {shortcut.label}
          </Button>
        ) : (
          <Button
            size="icon"
            aria-label={showsStop ? 'Stop generating' : 'Send message'}
            disabled={!showsStop && !canSend}
            onClick={pressed(showsStop ? onStop : send)}
            className="size-7 rounded-full transition active:scale-95 disabled:opacity-30"
          >
            {showsStop ? (
              <Square aria-hidden className="animate-pop fill-current p-0.5" />
            ) : (
              <ArrowUp aria-hidden className="animate-pop" />
            )}
          </Button>
        )}
      </div>
    </div>
  )
})

/** Always measured as wide as the field is beside the button: the wider field of the expanded layout would undo its own reason. */
function needsMoreLines(field: HTMLTextAreaElement, text: string): boolean {
  if (text === '') return false
  if (text.includes('\n')) return true
  if (field.dataset.expanded === 'true') field.style.paddingRight = `${TRAILING_CONTROL_WIDTH}px`
  const height = field.scrollHeight
  field.style.paddingRight = ''
  return height > SINGLE_LINE_HEIGHT
}
