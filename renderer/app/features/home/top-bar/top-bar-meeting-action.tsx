/*
 * Joins two ways to begin: the main button starts a note at once, and the chevron opens a popover
 * that takes a link for the bot. Both need the network, but only the note needs a microphone, so
 * the bot stays within reach when the microphone is denied. The open state is held here, because
 * the popover closes itself after a submit through `onSubmitted`.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { useState } from 'react'
import { Popover, PopoverTrigger, SplitButton, Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useOnlineStatus } from '../../../base/network/use-online-status.ts'
import { useMicrophoneObstacle } from '../../../base/permissions/use-microphone-obstacle.ts'
import { trackAdhocBotMenuOpened, trackAdhocBotOptionSelected } from '../../recording/analytics/bot-events.ts'
import { useCreateAdhocMeeting } from '../../recording/starting/use-create-adhoc-meeting.ts'
import { RecordPopoverContent } from './record-popover-content.tsx'

/** Starts a note that records on this device, or sends the notetaker bot to a meeting's link. */
export function TopBarMeetingAction() {
  const isOnline = useOnlineStatus()
  const [isOpen, setIsOpen] = useState(false)

  function changeOpen(opens: boolean): void {
    setIsOpen(opens)
    // Only opening is tracked. It counts as choosing the bot as well, since the popover offers
    // nothing else.
    if (!opens) return
    trackAdhocBotMenuOpened({ source: 'header' })
    trackAdhocBotOptionSelected({ option: 'add_bot' })
  }

  return (
    <SplitButton>
      <NewNoteButton isOnline={isOnline} />
      <Popover open={isOpen} onOpenChange={changeOpen}>
        <PopoverTrigger asChild>
          <SplitButton.Chevron variant="outline" size="sm" aria-label="Record with bot" disabled={!isOnline} className="px-1.5">
            <ChevronDown aria-hidden />
          </SplitButton.Chevron>
        </PopoverTrigger>
        <RecordPopoverContent open={isOpen} isDisabled={!isOnline} onSubmitted={() => setIsOpen(false)} />
      </Popover>
    </SplitButton>
  )
}

/**
 * Asks for the microphone's state here and not in the parent, so that an obstacle never reaches
 * the chevron.
 */
function NewNoteButton({ isOnline }: { isOnline: boolean }) {
  const { createAndNavigate } = useCreateAdhocMeeting()
  const obstacle = useMicrophoneObstacle()
  // An undefined obstacle also covers the time before the system has answered, so an early press
  // still counts.
  const isDisabled = !isOnline || obstacle !== undefined

  function startNote(): void {
    trackAdhocBotOptionSelected({ option: 'transcribe' })
    detach(createAndNavigate(), 'start a new note')
  }

  const button = (
    <SplitButton.Primary variant="outline" size="sm" disabled={isDisabled} onClick={startNote}>
      <Plus aria-hidden />
      New note
    </SplitButton.Primary>
  )
  // A disabled button takes no focus, so a focusable span around it carries the tooltip. When
  // enabled, the button stands alone, and the keyboard has one stop and not two.
  if (!isDisabled) return button
  return (
    // The window's tooltips don't open for the keyboard, but nothing else tells it the reason.
    <TooltipProvider delayDuration={0} disableFocusOpen={false}>
      <Tooltip>
        <TooltipTrigger asChild>
          <span tabIndex={0} data-testid="new-note-disabled-tooltip-trigger" className="inline-flex -outline-offset-1">
            {button}
          </span>
        </TooltipTrigger>
        <TooltipContent collisionPadding={8}>{explainObstacle(isOnline, obstacle)}</TooltipContent>
      </Tooltip>
    </TooltipProvider>
  )
}

/**
 * Offline goes first: with a denied microphone and no network, the text speaks of the network. It
 * is only called for a disabled button, so when online there is an obstacle, and each one but
 * "not-there" gets the text about permission.
 */
function explainObstacle(isOnline: boolean, obstacle: ReturnType<typeof useMicrophoneObstacle>): string {
  if (!isOnline) return 'Connect to the internet to start a new note.'
  return obstacle === 'not-there' ? 'Connect a microphone to start a new note.' : 'Allow microphone access to start a new note.'
}
