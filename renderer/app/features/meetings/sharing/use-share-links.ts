/*
 * Lists the shares of a meeting, picks the one whose link can be handed out, and offers creation
 * and copying as separate steps. Creation refreshes the list before it resolves, so the caller
 * gets the new share directly and later renders find it as `publicShare`. Both steps turn failure
 * into a return value, false or undefined, that callers have to check.
 */
import { useState } from 'react'
import { apiClient } from '#packages/openapi-client/index.ts'
import type { MeetingShare } from '#packages/openapi-client/operations/index.ts'
import { toast } from '#packages/ui/index.ts'
import { copyToClipboard } from '../../../base/clipboard/copy-to-clipboard.ts'
import { reportError } from '../../../base/error-reporting/error-reporting.ts'
import { eventReporter } from '../../recording/analytics/event-reporter.ts'
import { buildPublicMeetingShareRequest, getMeetingShareUrl, isReusableAnonymousMeetingShare } from './meeting-share.ts'

const trackMeetingShareLinkCreated = eventReporter<{ meeting_id: string }>('meeting_share_link', 'created')
const trackMeetingShareExternalLinkCopied = eventReporter<{ meeting_id: string; share_id: string }>('meeting_share_external_link', 'copied')

/** A meeting's public share, and the ways to make one and to copy its link. Neither rejects: each tells the user of its failure. */
export function useShareLinks(meetingId: string) {
  const { data, isLoading, refetch } = apiClient.MeetingService.useListMeetingShares({
    requestOptions: { body: { meeting_id: meetingId } }
  })
  const creation = apiClient.MeetingService.useCreateMeetingShare()
  // Kept apart from the mutation's own pending state because it also spans the refetch that
  // follows.
  const [isCreating, setIsCreating] = useState(false)
  // `toSorted` leaves the array in the query's data untouched, where `sort` would reorder it in
  // place. A share of February comes before one of January.
  const newestFirst = (data?.list_data ?? []).toSorted((one, other) => Date.parse(other.created_at) - Date.parse(one.created_at))

  async function handleCopyLink(share: MeetingShare): Promise<boolean> {
    try {
      await copyToClipboard(getMeetingShareUrl(share), { itemName: 'Link' })
    } catch {
      return false
    }
    // Reached only after the copy has succeeded, so failed attempts aren't counted.
    trackMeetingShareExternalLinkCopied({ meeting_id: meetingId, share_id: share.id })
    return true
  }

  async function handleCreatePublicLink(): Promise<MeetingShare | undefined> {
    setIsCreating(true)
    try {
      const share = await creation.mutateAsync({ body: buildPublicMeetingShareRequest(meetingId) })
      trackMeetingShareLinkCreated({ meeting_id: meetingId })
      // So that the next press finds this share, and makes no second one.
      await refetch()
      return share
    } catch (error) {
      // The error ends here: it is reported with the meeting's id, the user gets a toast, and the
      // caller sees undefined.
      reportError(error, { tags: { component: 'useShareLinks', action: 'createPublicShare' }, extra: { meetingId } })
      toast({ variant: 'destructive', description: 'Failed to create public link' })
      return undefined
    } finally {
      // Runs after success and failure alike. Otherwise a failed creation would leave the button
      // loading for good.
      setIsCreating(false)
    }
  }

  // The first match in this order is the newest reusable share. Newer ones that are restricted or
  // expire are passed over, even if that leaves undefined.
  return { publicShare: newestFirst.find(isReusableAnonymousMeetingShare), isLoading, isCreating, handleCopyLink, handleCreatePublicLink }
}
