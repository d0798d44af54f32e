/*
 * Draws the row that shows whether a meeting goes along with the question. An attached meeting is
 * a pill with its title, a detached one a button that adds it. The row keeps no state: both report
 * the wish through `onAttachedChange`, and the parent answers with a new `isAttached`.
 */
import { Calendar, Plus, X } from 'lucide-react'
import { Button, IconButton, Skeleton, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'

export interface ComposerMeetingContext {
  title?: string | null
  isLoading: boolean
  /**
   * Whoever passes false here has to pass `onAttachedChange` too, as the add button does nothing
   * without it.
   */
  isAttached: boolean
  /** Without it the meeting cannot be taken away. */
  onAttachedChange?: (isAttached: boolean) => void
}

/** The composer's first row: which meeting the assistant will have in mind. */
export function MeetingContextRow(context: ComposerMeetingContext) {
  return (
    <div data-leaves-keyboard className="col-span-2 mb-1 -ml-1.5 flex">
      {context.isAttached ? (
        <MeetingPill {...context} />
      ) : (
        <Button variant="text" onClick={() => context.onAttachedChange?.(true)} className="h-6 gap-1 px-1.5 text-chip [&_svg]:size-3.5">
          <Plus aria-hidden />
          Add this meeting
        </Button>
      )}
    </div>
  )
}

/**
 * Loading goes before the title, in the pill as in its tooltip. The remove button does not wait
 * for it, so a meeting can be taken away before its title is known; its label then reads 'Remove
 * meeting from context'.
 */
function MeetingPill({ title, isLoading, onAttachedChange }: ComposerMeetingContext) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span className="flex h-6 cursor-default items-center gap-1.5 rounded-full border px-2 text-chip text-secondary">
          <Calendar aria-hidden className="size-3 shrink-0" />
          {isLoading ? (
            <Skeleton role="status" aria-label="Loading meeting context" className="h-3 w-24" />
          ) : (
            <span className="own-direction max-w-55 truncate">{title}</span>
          )}
          {onAttachedChange && (
            <IconButton
              icon={X}
              variant="ghost"
              size="xs"
              aria-label={`Remove ${title || 'meeting'} from context`}
              onClick={() => onAttachedChange(false)}
              className="-mr-1.5 -ml-1 rounded-full"
            />
          )}
        </span>
      </TooltipTrigger>
      <TooltipContent side="top">{isLoading ? 'Loading meeting context…' : 'Kiroa will use this meeting as context.'}</TooltipContent>
    </Tooltip>
  )
}
