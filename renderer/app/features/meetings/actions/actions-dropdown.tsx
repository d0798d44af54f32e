/*
 * Renders the menu of actions for one meeting, along with the dialog that asks before deleting it.
 * Hooks supply the state of the preparation, the summary, the recording and the deletion, and from
 * these it works out which items appear and which are disabled. While this component's own
 * preparation, summary or deletion request runs, the trigger is disabled and shows as loading, so
 * no second action can be started from the menu. Choosing Delete only opens the dialog, which is
 * handed the deletion to carry out.
 */
import { ClipboardList, Copy, Ellipsis, ExternalLink, LoaderCircle, RefreshCw, Sparkles, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
  toast
} from '#packages/ui/index.ts'
import { copyToClipboard } from '../../../base/clipboard/copy-to-clipboard.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useEndAndSummarize } from '../../dock/summary/use-end-and-summarize.ts'
import { trackMeetingSummaryCopied } from '../../recording/analytics/recording-events.ts'
import { useIsNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import { useMeetingEligibility } from '../prep/meeting-eligibility.ts'
import { useGeneratePrep } from '../prep/use-generate-prep.ts'
import { isPrepUnderWay, usePreMeetingPrep, type PreMeetingPrepQuery } from '../prep/use-pre-meeting-prep.ts'
import type { SummaryCopySource } from '../summary/summary-copy-source.ts'
import { openMeetingInBrowser } from '../web-app-pages.ts'
import { DeleteMeetingDialog } from './delete-meeting-dialog.tsx'
import { useDeleteMeeting } from './use-delete-meeting.ts'

interface ActionsDropdownProps {
  meetingId: string
  meeting: Meeting
  isPastMeeting: boolean
  allowMeetingPrep?: boolean
  hasGeneratedSummary?: boolean
  /** The summary is what the page shows, and has loaded. */
  isSummaryActive?: boolean
  /**
   * May still belong to another meeting; it is used only if its meetingId matches the one of this
   * menu.
   */
  summaryCopySource?: SummaryCopySource | null
  /**
   * The page's own word that a preparation is being made. It disables the item even when the query
   * does not say so yet.
   */
  isPrepGenerating?: boolean
  onPrepGeneratingChange?: (isGenerating: boolean) => void
  /**
   * Called just before the summary is requested, not when it has been made.
   */
  onSummaryGenerating?: () => void
  /** From a page that looks the preparation up anyway. */
  preMeetingPrepQuery?: PreMeetingPrepQuery
}

const spinner = <LoaderCircle aria-hidden className="animate-spin" />

/** What can be done with a meeting as a whole. A question about one meeting never stays open over the next. */
export function ActionsDropdown(props: ActionsDropdownProps) {
  // A new key makes React mount a fresh MeetingActions, so the open question and the state of
  // pending work start over with each meeting id. Without it they would carry over from a to b.
  return <MeetingActions key={props.meetingId} {...props} />
}

function MeetingActions({
  meetingId,
  meeting,
  isPastMeeting,
  allowMeetingPrep = true,
  hasGeneratedSummary = false,
  isSummaryActive = false,
  summaryCopySource,
  isPrepGenerating = false,
  onPrepGeneratingChange,
  onSummaryGenerating,
  preMeetingPrepQuery
}: ActionsDropdownProps) {
  const isPrepAhead = allowMeetingPrep && !isPastMeeting
  // Hooks must run on each render, so this one is called even when the page brings its own query,
  // but then stays inactive. It is inactive for past meetings too, which are offered no
  // preparation.
  const ownPrepQuery = usePreMeetingPrep({ meetingId, isActive: isPrepAhead && !preMeetingPrepQuery })
  const prepQuery = preMeetingPrepQuery ?? ownPrepQuery
  const { isEligible } = useMeetingEligibility(meeting)
  const prep = useGeneratePrep(meetingId, prepQuery, onPrepGeneratingChange)
  // Covers a preparation started elsewhere as well. This disables only the menu item, whereas
  // prep.isGenerating blocks the whole trigger.
  const isPrepBusy = isPrepGenerating || isPrepUnderWay(prepQuery.preMeetingPrep)

  const isRecording = useIsNativeCaptureActiveFor(meetingId)
  const { endAndSummarize, isPending: isSummarizing } = useEndAndSummarize({ meetingId, meeting })
  // One sign is enough: an existing summary, a transcript or a recording. A recording may turn out
  // to hold no speech, so the item can be offered and still lead to no summary.
  const canSummarize = hasGeneratedSummary || meeting.has_transcript || meeting.is_recorded
  // With a source from meeting b under the menu of a, this is false and the copy item is disabled.
  // A missing source gives false too, as undefined never equals the id.
  const canCopySummary = summaryCopySource?.meetingId === meetingId && summaryCopySource.hasContent

  // Held here and not in the dialog, so that the trigger still shows a deletion under way after
  // the dialog has been closed.
  const deletion = useDeleteMeeting()
  const [isDeleteAsked, setIsDeleteAsked] = useState(false)
  // A meeting without an organizer_user_id matches no user, so its delete item stays disabled.
  const canDelete = meeting.organizer_user_id === useCurrentUser().id

  // The page hears of it first, so it can react before the request starts. The promise is handed
  // to detach because a menu item has nothing to wait for.
  function summarize(): void {
    onSummaryGenerating?.()
    detach(endAndSummarize(), 'generate the summary')
  }

  // The dialog stands beside the menu and not inside it, so whether it is open depends on
  // isDeleteAsked alone and not on the menu. A recording counts as active if this device is
  // capturing the meeting or if the meeting itself names an active local session; either is
  // enough.
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild disabled={prep.isGenerating || deletion.isPending || isSummarizing}>
          <IconButton
            icon={Ellipsis}
            variant="ghost"
            size="md"
            aria-label="More meeting actions"
            isLoading={prep.isGenerating || deletion.isPending || isSummarizing}
          />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" sideOffset={6} className="min-w-52">
          {isPrepAhead && isEligible && (
            <DropdownMenuItem disabled={isPrepBusy} onSelect={() => detach(prep.generate(), 'generate the preparation')}>
              {isPrepBusy ? spinner : <ClipboardList aria-hidden />}
              {isPrepBusy ? 'Generating meeting prep…' : 'Generate meeting prep'}
            </DropdownMenuItem>
          )}
          {canSummarize && (
            <DropdownMenuItem
              disabled={isSummarizing || isRecording}
              tooltipContent={isRecording && 'Stop recording from the widget to regenerate'}
              onSelect={summarize}
            >
              <SummaryLabel isRepeat={hasGeneratedSummary} isSummarizing={isSummarizing} />
            </DropdownMenuItem>
          )}
          {hasGeneratedSummary && isSummaryActive && (
            <DropdownMenuItem
              disabled={!canCopySummary}
              onSelect={() => canCopySummary && detach(copySummary(summaryCopySource), 'copy the summary')}
            >
              <Copy aria-hidden />
              Copy summary
            </DropdownMenuItem>
          )}
          <DropdownMenuItem onSelect={() => openMeetingInBrowser(meetingId)}>
            <ExternalLink aria-hidden />
            Open in browser
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem
            disabled={!canDelete}
            tooltipContent={!canDelete && 'Only the meeting organizer can delete this meeting'}
            className="text-error"
            onSelect={() => setIsDeleteAsked(true)}
          >
            <Trash2 aria-hidden />
            Delete meeting
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <DeleteMeetingDialog
        open={isDeleteAsked}
        meeting={meeting}
        hasActiveRecording={isRecording || Boolean(meeting.active_local_meeting_session_id)}
        canDelete={canDelete}
        deletion={deletion}
        onClose={() => setIsDeleteAsked(false)}
      />
    </>
  )
}

function SummaryLabel({ isRepeat, isSummarizing }: { isRepeat: boolean; isSummarizing: boolean }) {
  // Icon needs its capital letter: JSX would take a lower-case name for an HTML element and not
  // for the component held in the variable.
  const [Icon, label, busyLabel] = isRepeat
    ? [RefreshCw, 'Regenerate summary', 'Regenerating summary…']
    : [Sparkles, 'Generate summary', 'Generating summary…']
  return (
    <>
      {isSummarizing ? spinner : <Icon aria-hidden />}
      {isSummarizing ? busyLabel : label}
    </>
  )
}

async function copySummary(source: SummaryCopySource): Promise<void> {
  const markdown = source.getMarkdown()
  // With nothing to copy it ends here, so the clipboard keeps what it had and no success is shown
  // or counted.
  if (!markdown) return
  // Only the copying is inside the try. A failure there returns early, so the event and the toast
  // below follow a copy that worked.
  try {
    await copyToClipboard(markdown, { itemName: 'Summary' })
  } catch {
    // The clipboard has told the user.
    return
  }
  trackMeetingSummaryCopied({ meeting_id: source.meetingId })
  toast({ title: 'Summary copied', style: { width: 'fit-content' } })
}
