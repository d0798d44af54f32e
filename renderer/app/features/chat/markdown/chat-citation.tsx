/*
 * Draws the chip for one cited source and what it opens. A web source becomes a plain button that
 * goes to openOutside, while an email or a transcript uses the same button as the trigger of a
 * popover, with a body picked by sourceEntity. ChatCitation holds the open state and hands the
 * transcript body a way to close it, since a time in a transcript can lead to its meeting.
 */
import { ExternalLink, FileText, Mail, Video, type LucideIcon } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '#packages/ui/index.ts'
import { formatTimestamp } from '../../../base/time/format-timestamp.ts'
import { truncate } from '../message-text/tool-text.ts'
import type { CitedSource, EmailSource, TranscriptSource } from '../pipeline/inline-citation.ts'
import { getLabel } from './citation-label.ts'
import { openOutside } from '../../../base/navigation/web-address.ts'
import { useFollowLink } from './use-follow-link.ts'

/**
 * Chip looks its icon up by sourceEntity, so each kind of source needs an entry: React cannot
 * render an undefined component.
 */
const ICONS = { transcript: Video, email: Mail, web: ExternalLink }
const SHOWN_LINES = 4
/**
 * Counted in characters. truncate adds "…" to what it cuts, so a long mail shows 601.
 */
const EMAIL_EXCERPT_LENGTH = 600

interface ChatCitationProps {
  citationNumber: number
  citation: CitedSource
}

/** A chip in an answer that shows its source, or opens it where that is a web page. */
export function ChatCitation(props: ChatCitationProps) {
  const [isOpen, setIsOpen] = useState(false)
  const { citation } = props
  // Stands after useState, so the hooks keep their order if the source changes its kind. Past this
  // return only email and transcript are left, which the two-way choice in the popover relies on.
  if (citation.sourceEntity === 'web')
    return <Chip {...props} title={citation.url ?? undefined} onClick={() => openOutside(citation.url ?? '')} />
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Chip {...props} />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        className="flex max-h-(--radix-popover-content-available-height) w-80 flex-col gap-2 overflow-y-auto p-3 text-table-cell wrap-anywhere select-text"
      >
        {citation.sourceEntity === 'email' ? (
          <CitedEmail {...citation} />
        ) : (
          <CitedTranscript {...citation} onLeave={() => setIsOpen(false)} />
        )}
      </PopoverContent>
    </Popover>
  )
}

/**
 * The rest props carry title and onClick for a web source, or the handlers, ref and data-state
 * that PopoverTrigger passes down through asChild. They are spread before className, so no caller
 * replaces the look, and data-state drives the open style.
 */
function Chip({ citationNumber, citation, ...props }: ChatCitationProps & ComponentProps<'button'>) {
  const Icon = ICONS[citation.sourceEntity]
  const label = getLabel(citation)
  return (
    <button
      type="button"
      aria-label={`Citation ${citationNumber}: ${label}`}
      {...props}
      className="ml-1 inline-flex h-4.5 max-w-40 items-center gap-1 rounded-full border border-transparent bg-toggle-selected px-1.5 align-[-0.0625em] text-chip font-normal text-secondary outline-none transition-colors select-none hover:text-primary focus-visible:border-focus data-[state=open]:text-primary"
    >
      <Icon aria-hidden className="size-3 shrink-0" />
      <span className="truncate">{label}</span>
    </button>
  )
}

function CitedTranscript({ meetingId, meetingTitle, sourceText, onLeave }: TranscriptSource & { onLeave: () => void }) {
  const follow = useFollowLink()
  // Closes the popover first, as its state lives in ChatCitation and following a link does not
  // touch it. The route has the shape that classifyLink gives a meeting of the app.
  const openMeeting = () => {
    onLeave()
    if (meetingId) follow({ kind: 'local', to: '/meetings/$meetingId', params: { meetingId } })
  }
  return (
    <>
      <Heading icon={FileText} text={meetingTitle || 'Transcript'} />
      {sourceText.slice(0, SHOWN_LINES).map(({ speaker, startTimestampMs, content }, place) => (
        <div key={place}>
          <p className="text-caption text-secondary">
            {speaker && `${speaker} · `}
            <button
              type="button"
              disabled={!meetingId}
              onClick={openMeeting}
              className="tabular-nums outline-none focus-visible:underline enabled:text-link enabled:hover:underline"
            >
              {formatTimestamp(startTimestampMs)}
            </button>
          </p>
          <p className="whitespace-pre-wrap">{content}</p>
        </div>
      ))}
    </>
  )
}

/**
 * Empty strings fall through as well as null: the sender's name gives way to the address, and a
 * mail without text gets no excerpt.
 */
function CitedEmail({ subject, sender, sourceText }: EmailSource) {
  return (
    <>
      <Heading icon={Mail} text={subject || 'Email'} />
      <p className="text-caption text-secondary">From {sender?.name || sender?.email}</p>
      {sourceText && <p className="max-h-32 overflow-y-auto whitespace-pre-wrap">{truncate(sourceText, EMAIL_EXCERPT_LENGTH)}</p>}
    </>
  )
}

/**
 * The prop is renamed to Icon because JSX takes a lowercase tag for an HTML element.
 */
function Heading({ icon: Icon, text }: { icon: LucideIcon; text: string }) {
  return (
    <p className="flex items-center gap-2 border-b pb-2 font-medium">
      <Icon aria-hidden className="size-3.5 shrink-0 text-secondary" />
      <span className="truncate">{text}</span>
    </p>
  )
}
