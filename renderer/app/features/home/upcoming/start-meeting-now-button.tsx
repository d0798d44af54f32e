/*
 * Renders the button that starts a recording and, where a bot can be asked for, a split button
 * whose menu offers it. It keeps no state: the caller passes in the progress of both ways and
 * receives the clicks through `onStart` and `onRecordWithBot`.
 */
import { Bot, ChevronDown, LoaderCircle } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import {
  Button,
  ConditionalTooltip,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  SplitButton
} from '#packages/ui/index.ts'

interface StartMeetingNowButtonProps {
  onStart(): void
  isStarting: boolean
  /** Why this device can't record now. */
  disabledReason: string | undefined
  /** Adds a menu that offers the notetaker bot. */
  onRecordWithBot: (() => void) | undefined
  isRequestingBot: boolean
  /**
   * Blocks the menu alone, just as `disabledReason` blocks the main button alone. A device that
   * can't record can therefore still send the bot.
   */
  botDisabled: boolean
}

/** Starts the recording of a meeting that is about to begin or running. */
export function StartMeetingNowButton(props: StartMeetingNowButtonProps) {
  const { onStart, isStarting, disabledReason, onRecordWithBot, isRequestingBot, botDisabled } = props
  // Either request locks both controls, so that one can't be begun while the other is under way.
  const isInFlight = isStarting || isRequestingBot
  const isDisabled = disabledReason !== undefined
  // The primary part belongs inside a `SplitButton`, so without a menu a plain button takes its
  // place.
  const Start = onRecordWithBot ? SplitButton.Primary : Button
  const label = translate('desktop:home.start.now', 'Start now')

  // The span carries the tooltip because a disabled button gets no pointer events in the browser,
  // and the reason is shown just when the button is disabled.
  const start = (
    <ConditionalTooltip show={isDisabled} message={disabledReason}>
      <span data-testid={isDisabled ? 'start-meeting-now-tooltip' : undefined} className="inline-flex">
        <Start
          size="sm"
          data-testid="start-meeting-now"
          aria-label={isStarting ? translate('desktop:home.start.startingRecording', 'Starting recording') : label}
          disabled={isDisabled || isInFlight}
          onClick={onStart}
        >
          {isStarting && <LoaderCircle aria-hidden className="animate-spin" />}
          {isStarting ? translate('desktop:home.start.starting', 'Starting…') : label}
        </Start>
      </span>
    </ConditionalTooltip>
  )
  if (!onRecordWithBot) return start
  return (
    <SplitButton>
      {start}
      <DropdownMenu>
        <DropdownMenuTrigger asChild disabled={botDisabled || isInFlight}>
          <SplitButton.Chevron
            size="sm"
            data-testid="start-meeting-bot-chevron"
            aria-label={translate('desktop:home.start.chooseMode', 'Choose recording mode')}
            className="border-l-(--text-inverse)/25 px-1.5"
          >
            {isRequestingBot ? <LoaderCircle aria-hidden className="animate-spin" /> : <ChevronDown aria-hidden />}
          </SplitButton.Chevron>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem data-testid="start-meeting-record-with-bot" disabled={botDisabled || isInFlight} onSelect={onRecordWithBot}>
            <Bot aria-hidden />
            {translate('desktop:home.start.withBot', 'Record with bot')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </SplitButton>
  )
}
