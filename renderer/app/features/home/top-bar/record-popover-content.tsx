/*
 * Takes a pasted meeting link, checks it and sends the bot there. The parent owns whether the
 * popover is open, while the text lives here and is emptied once `open` turns false. Button and
 * Enter key both go through `submit`, which reports the host, lets the parent close the popover
 * and then starts the meeting without waiting for it.
 */
import { CircleHelp, Link, Video } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button, IconButton, Input, PopoverContent, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isValidUrl } from '../../../base/navigation/web-address.ts'
import { safeUrlHost, trackAdhocBotUrlSubmitted } from '../../recording/analytics/bot-events.ts'
import { useCreateAdhocMeeting } from '../../recording/starting/use-create-adhoc-meeting.ts'

const PLACEHOLDER = 'Paste Zoom, Meet, or Teams link'

interface RecordPopoverContentProps {
  open: boolean
  isDisabled: boolean
  onSubmitted: () => void
}

/** Takes the link of a meeting for the notetaker bot to record. */
export function RecordPopoverContent({ open, isDisabled, onSubmitted }: RecordPopoverContentProps) {
  const { createAndNavigate, isCreating } = useCreateAdhocMeeting()
  const [text, setText] = useState('')
  const field = useRef<HTMLInputElement>(null)
  // The component stays mounted while the popover is closed, so the text has to be cleared by
  // hand. Setting state during render is allowed here because the check for a non-empty text ends
  // it after one repeat.
  if (!open && text !== '') setText('')
  const meetingUrl = text.trim()
  const canSubmit = isValidUrl(meetingUrl) && !isDisabled && !isCreating

  function submit(): void {
    // Enter gets here even when the button is disabled, so the check can't be left to the button.
    if (!canSubmit) return
    trackAdhocBotUrlSubmitted({ url_host: safeUrlHost(meetingUrl) })
    // Closing clears the text, but `meetingUrl` belongs to this render and still holds the link
    // for the call below.
    onSubmitted()
    detach(createAndNavigate({ meetingUrl }), 'send the bot')
  }

  return (
    <PopoverContent
      aria-label="Record meeting"
      align="end"
      sideOffset={6}
      className="flex w-80 flex-col gap-2 p-3"
      onOpenAutoFocus={(event) => {
        // By default the focus would go to the first control, the help button. The field takes it
        // instead, so that a link can be pasted at once.
        event.preventDefault()
        field.current?.focus()
      }}
    >
      <div className="flex items-center gap-1 text-caption font-medium text-secondary">
        Record with a link
        <Tooltip>
          <TooltipTrigger asChild>
            <IconButton icon={CircleHelp} variant="ghost" size="xs" aria-label="About recording with a meeting link" />
          </TooltipTrigger>
          <TooltipContent side="top" collisionPadding={8}>
            Paste a Zoom, Google Meet, or Microsoft Teams link to have Kiroa join and record the meeting.
          </TooltipContent>
        </Tooltip>
      </div>
      <Input
        ref={field}
        aria-label={PLACEHOLDER}
        placeholder={PLACEHOLDER}
        spellCheck={false}
        prefixIcon={<Link aria-hidden className="size-3.5 text-secondary" />}
        value={text}
        disabled={isDisabled || isCreating}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          submit()
        }}
      />
      <Button disabled={!canSubmit} isLoading={isCreating} onClick={submit}>
        {!isCreating && <Video aria-hidden />}
        Record with bot
      </Button>
    </PopoverContent>
  )
}
