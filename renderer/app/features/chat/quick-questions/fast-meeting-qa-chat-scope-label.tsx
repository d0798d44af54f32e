/*
 * Draws the heading of the quick chat: an icon, a title and a small badge whose tooltip tells what
 * the chat draws on and where to ask about anything else. It has no props and no state.
 */
import { Zap } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Badge, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'

/** Tells that this chat is the quick one, which knows only its meeting. */
export function FastMeetingQAChatScopeLabel() {
  // With `asChild` the badge itself is the trigger of the tooltip. Its `tabIndex` lets the
  // keyboard reach it, as a badge does not take focus by itself. The title can shrink and is cut
  // off in a narrow header.
  return (
    <div data-testid="fast-meeting-qa-scope-label" className="flex min-w-0 items-center gap-1.5 text-small">
      <Zap aria-hidden className="size-3.5 shrink-0 text-secondary" />
      <span className="truncate font-medium">{translate('desktop:fastMeetingQAChat.scope.title', 'Meeting assistant')}</span>
      <Tooltip>
        <TooltipTrigger asChild>
          <Badge variant="secondary" size="sm" tabIndex={0} className="outline-none focus-visible:border-focus">
            {translate('desktop:fastMeetingQAChat.scope.fastChip', 'Fast')}
          </Badge>
        </TooltipTrigger>
        <TooltipContent className="max-w-64">
          {translate(
            'desktop:fastMeetingQAChat.scope.detail',
            "Built for speed during calls. Uses this meeting's transcript, prep notes, and linked CRM records. To search other meetings or your CRM, use the main Ask Kiroa chat."
          )}
        </TooltipContent>
      </Tooltip>
    </div>
  )
}
