/*
 * Fills a chat that has no messages with questions that can be sent in one press. The rows come
 * from one of two fixed lists, chosen by whether a meeting is in context, and above them stands an
 * offer to take up words set aside earlier. Either kind of press ends by setting
 * `isComposerWanted` in the dock store. Without a click handler, or with `showSuggestions` off,
 * the whole column is left out, the set-aside words included.
 */
import { Calendar, CircleHelp, ListChecks, Mail, MessageSquareText, PencilLine, Users, type LucideIcon } from 'lucide-react'
import { Button, cn } from '#packages/ui/index.ts'
import { asideField, passWordsOn, useUnsentWords } from '../../chat-state/unsent-words.ts'
import { DOCK_MAX_WIDTH_CLASS } from '../../dock-state/dock-layout.ts'
import { useDockStore } from '../../dock-state/dock-store.ts'
import { useChatShell } from '../instance/chat-shell.ts'

/**
 * A row of either list. `prompt` falls back to `text` where the rows are drawn: "What can Ask
 * Kiroa do?" is sent as it reads, while "Draft a follow-up" is sent as "Draft a follow-up based on
 * this meeting."
 */
interface Suggestion {
  icon: LucideIcon
  text: string
  /** What is sent, where that is not the text. */
  prompt?: string
}

/**
 * No entry here has a prompt of its own, so its text is at once the label, the words sent and the
 * React key. Two entries with the same text would clash on that key.
 */
const GENERAL_SUGGESTIONS: Suggestion[] = [
  { icon: Calendar, text: 'Help me prepare for my meetings today.' },
  { icon: ListChecks, text: 'Summarize my last call and give me action items.' },
  { icon: Users, text: 'What did my customer care most about in our last meeting?' },
  { icon: CircleHelp, text: 'What can Ask Kiroa do?' }
]

/**
 * The label is not sent along with the prompt, so the prompt has to mention the meeting itself:
 * "Draft a follow-up" alone would not say what to follow up.
 */
const MEETING_SUGGESTIONS: Suggestion[] = [
  { icon: MessageSquareText, text: 'Summarize this meeting', prompt: 'Summarize this meeting.' },
  { icon: ListChecks, text: 'Pull out decisions and action items', prompt: 'Pull out the decisions and action items from this meeting.' },
  { icon: Users, text: 'What did the customer care about most?', prompt: 'What did the customer care about most in this meeting?' },
  { icon: Mail, text: 'Draft a follow-up', prompt: 'Draft a follow-up based on this meeting.' }
]

interface ChatEmptyStateProps {
  /**
   * Leaving this out hides the suggestions even when `showSuggestions` is true, since a press
   * would have nowhere to go.
   */
  onSuggestionClick?: (prompt: string) => void
  hasMeetingContext?: boolean
  showSuggestions?: boolean
}

/** A chat without messages: some questions to begin with, just above the composer. */
export function ChatEmptyState({ onSuggestionClick, hasMeetingContext = false, showSuggestions = true }: ChatEmptyStateProps) {
  const ask = (prompt: string) => {
    // The rows are drawn only when a handler exists, so `?.` is here to satisfy the optional type.
    onSuggestionClick?.(prompt)
    // The button that was pressed goes, and whoever asks on does so in the composer.
    useDockStore.setState({ isComposerWanted: true })
  }
  // The outer box is returned even when nothing stands in it, so it keeps filling its space.
  // `mt-auto` pushes the rows to the bottom while there is room to spare, and the box scrolls when
  // there is not.
  return (
    <div className="flex size-full min-h-0 flex-1 flex-col overflow-y-auto">
      {showSuggestions && onSuggestionClick && (
        <div className={cn('mx-auto mt-auto flex w-full flex-col gap-0.5 px-2 py-2', DOCK_MAX_WIDTH_CLASS)}>
          <WordsSetAside />
          {(hasMeetingContext ? MEETING_SUGGESTIONS : GENERAL_SUGGESTIONS).map(({ icon, text, prompt = text }) => (
            <SuggestionButton key={prompt} icon={icon} text={text} onClick={() => ask(prompt)} />
          ))}
        </div>
      )}
    </div>
  )
}

/** What the user wrote to an earlier new chat and left there for this one. A press takes it into the composer. */
function WordsSetAside() {
  const { composerName } = useChatShell()
  // The set-aside words live in a field derived from the name of this shell's composer, and
  // `takeBack` passes them from that field on to the composer's own.
  const field = asideField(composerName)
  const words = useUnsentWords(({ written }) => written[field])
  const takeBack = () => {
    passWordsOn(field, composerName)
    useDockStore.setState({ isComposerWanted: true })
  }
  // Missing words and an empty string both render as nothing, so the row appears only when there
  // is something to go on with.
  return words && <SuggestionButton icon={PencilLine} text={`Go on writing “${words}”`} onClick={takeBack} />
}

/**
 * Shared by the suggestions and the set-aside words. The latter can be of any length, which is why
 * the text is kept to one line and cut off. The icon is hidden from screen readers, as the text
 * already says what the button does.
 */
function SuggestionButton({ icon: Icon, text, onClick }: Pick<Suggestion, 'icon' | 'text'> & { onClick: () => void }) {
  return (
    <Button variant="ghost" size="lg" onClick={onClick} className="justify-start gap-2.5 rounded-container px-3 text-small font-normal">
      <Icon aria-hidden className="text-secondary" />
      <span className="truncate">{text}</span>
    </Button>
  )
}
