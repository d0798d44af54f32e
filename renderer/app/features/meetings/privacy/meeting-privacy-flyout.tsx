/*
 * Lets a user switch a meeting between private and team access, and shows the choice before the
 * backend has confirmed it. A choice passes `choose`, which sends a narrowing at once through
 * `commit` but puts a confirmation before a widening. `commit` sets the optimistic value and takes
 * it back when the patch is refused. The label follows that value until the `isPrivate` prop
 * agrees with it.
 */
import { LoaderCircle, Lock, Users } from 'lucide-react'
import { useState, type KeyboardEvent, type SyntheticEvent } from 'react'
import {
  Button,
  cn,
  ConfirmationDialog,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
  Tooltip,
  TooltipContent,
  TooltipTrigger
} from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useIsNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import { canChangeMeetingPrivacy } from './can-change-meeting-privacy.ts'
import { useMeetingPatch } from './use-meeting-patch.ts'

type Access = 'team' | 'private'

const ACCESS = {
  team: {
    label: 'Team accessible',
    Icon: Users,
    tooltip: 'Everyone in your organization can access this meeting. Click to make it private.'
  },
  private: {
    label: 'Private',
    Icon: Lock,
    tooltip: 'Only participants can access this meeting. Click to make it accessible to your team.'
  }
}

/**
 * The first line hides the trigger and keeps it from catching clicks, the second reveals it with
 * the row. The third keeps it in sight while it holds the focus itself or its menu is expanded,
 * even if the pointer has left the row.
 */
const REVEALED_BY_ROW = [
  'pointer-events-none opacity-0 transition-opacity',
  'group-focus-within:pointer-events-auto group-focus-within:opacity-100 group-hover:pointer-events-auto group-hover:opacity-100',
  'focus-within:pointer-events-auto focus-within:opacity-100 has-aria-expanded:pointer-events-auto has-aria-expanded:opacity-100'
]

export interface MeetingPrivacyFlyoutProps {
  meetingId: string
  isPrivate: boolean
  organizerUserId?: string | null
  isMeetingEditable?: boolean | null
  /** Called once the backend has taken a change. */
  onUpdate?: () => void
  /** Otherwise it shows while its row, which has the class "group", is hovered or holds the focus. */
  alwaysVisible?: boolean
  /** Of the trigger. */
  className?: string
}

/** The menu that makes a meeting private or team accessible. Nothing chosen for one meeting outlasts a change to another. */
export function MeetingPrivacyFlyout(props: MeetingPrivacyFlyoutProps) {
  const isRecording = useIsNativeCaptureActiveFor(props.meetingId)
  // The key remounts the menu for another meeting, so its optimistic value and open question are
  // dropped. A recording unmounts it with the same effect.
  return isRecording ? null : <AccessMenu key={props.meetingId} {...props} />
}

function AccessMenu({
  meetingId,
  isPrivate,
  organizerUserId,
  isMeetingEditable,
  onUpdate,
  alwaysVisible,
  className
}: MeetingPrivacyFlyoutProps) {
  const canChange = canChangeMeetingPrivacy({ currentUserId: useCurrentUser().id, organizerUserId, isMeetingEditable })
  const { patch, isPending } = useMeetingPatch({ meetingId, onSuccess: onUpdate })
  // Undefined means that the stored access is shown as it is.
  const [optimistic, setOptimistic] = useState<Access>()
  // Undefined keeps the dialog closed, 'asked' waits for the user's answer, and 'running' keeps it
  // open while the request is on its way.
  const [widening, setWidening] = useState<'asked' | 'running'>()
  const stored: Access = isPrivate ? 'private' : 'team'
  // Drops the override during rendering once the prop has caught up, so that later changes from
  // outside show again. With 'team' stored and 'private' chosen it stays; when `isPrivate` turns
  // true both are 'private' and it goes. Undefined never equals `stored`, so this doesn't repeat
  // itself.
  if (optimistic === stored && !isPending) setOptimistic(undefined)
  const shown = optimistic ?? stored
  const { label, Icon, tooltip } = ACCESS[shown]

  async function commit(access: Access): Promise<void> {
    setOptimistic(access)
    // A falsy answer means the change was not taken, and the label returns to the stored access.
    if (!(await patch({ is_private: access === 'private' }))) setOptimistic(undefined)
  }

  function choose(access: string): void {
    // Compared with what is shown, not with what is stored: after a change to private that the
    // prop doesn't reflect yet, choosing private again sends nothing, while choosing team still
    // asks.
    if (!canChange || isPending || access === shown) return
    // Only widening shows the meeting to more people, so only that waits for a yes; nothing is
    // sent or shown as changed before it.
    if (access === 'team') setWidening('asked')
    else if (access === 'private') detach(commit(access), 'make the meeting private')
  }

  async function widen(): Promise<void> {
    setWidening('running')
    // The dialog closes after success and failure alike; on a refusal `commit` has already taken
    // the optimistic value back.
    await commit('team').finally(() => setWidening(undefined))
  }

  // The tooltip sits on a span around the button, so the reason can still be shown when the button
  // is disabled.
  const explanation = canChange ? tooltip : "You don't have permission to change this meeting's visibility."
  return (
    // What happens in the menu and the dialog bubbles through here too, and would open the row's meeting.
    <span role="presentation" className="contents" onClick={keepFromRow} onKeyDown={keepKeyFromRow}>
      <DropdownMenu>
        <Tooltip>
          <TooltipTrigger asChild>
            <span className={cn('inline-flex', !alwaysVisible && REVEALED_BY_ROW)}>
              <DropdownMenuTrigger asChild disabled={!canChange || isPending}>
                <Button
                  variant="ghost"
                  size="xs"
                  data-testid="meeting-privacy-flyout-trigger"
                  aria-label={`${label}. Change meeting access`}
                  className={cn('text-control text-secondary [&_svg]:size-3.5', className)}
                >
                  {isPending ? <LoaderCircle aria-hidden className="animate-spin" /> : <Icon aria-hidden />}
                  {isPending ? 'Updating…' : label}
                </Button>
              </DropdownMenuTrigger>
            </span>
          </TooltipTrigger>
          <TooltipContent>{isPending ? 'Updating meeting access…' : explanation}</TooltipContent>
        </Tooltip>
        <DropdownMenuContent align="start" collisionPadding={8} className="min-w-48">
          <DropdownMenuLabel className="text-caption text-secondary">Meeting access</DropdownMenuLabel>
          <DropdownMenuRadioGroup value={shown} onValueChange={choose}>
            {Object.entries(ACCESS).map(([access, option]) => (
              <DropdownMenuRadioItem key={access} value={access} indicator="check" className="gap-2">
                <option.Icon aria-hidden className="text-secondary" />
                {option.label}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </DropdownMenuContent>
      </DropdownMenu>
      <ConfirmationDialog
        open={widening !== undefined}
        testId="meeting-privacy-widen-confirmation"
        title="Make this meeting team accessible?"
        description="Everyone in your organization will be able to access this meeting, including its notes and recording."
        cancelLabel="Keep private"
        confirmLabel="Make team accessible"
        runningLabel="Updating"
        isRunning={widening === 'running'}
        onConfirm={() => detach(widen(), 'make the meeting team accessible')}
        onCancel={() => setWidening(undefined)}
      />
    </span>
  )
}

/**
 * Only the way up to the row is cut; the event's default action is left alone.
 */
function keepFromRow(event: SyntheticEvent): void {
  event.stopPropagation()
}

/** The window's shortcuts still have to arrive. */
function keepKeyFromRow(event: KeyboardEvent): void {
  // Enter or a letter stops here, while Escape and combinations with Ctrl or Meta go on upwards.
  if (!event.ctrlKey && !event.metaKey && event.key !== 'Escape') keepFromRow(event)
}
