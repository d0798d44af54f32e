/*
 * Joins the share links of a meeting, the limits of the plan and a short-lived "copied" state into
 * one button. A press takes the known public share or creates one, copies its link, and marks
 * success only if both steps worked. The link hook reports its own failures to the user, so a
 * failed step here just ends the press.
 */
import { useEffect, useState } from 'react'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { getBillingUrl } from '../../../base/navigation/billing-url.ts'
import { useRunning } from '../../../base/time/use-running.ts'
import { ShareButtonWithTooltip } from './share-button-with-tooltip.tsx'
import { useResourceUsageBlockingIssues } from './use-resource-usage-blocking-issues.ts'
import { useShareLinks } from './use-share-links.ts'

const COPIED_MS = 2_000

interface QuickShareLinkButtonProps {
  meeting: Meeting
  isMeetingRecorded: boolean
  grouped?: boolean
}

/** Copies a meeting's public link with one press, and makes the link first when there is none. */
export function QuickShareLinkButton(props: QuickShareLinkButtonProps) {
  // The key remounts the inner component when the meeting changes. Without it, "Copied" and the
  // creating state of one meeting would carry over to the next.
  return <QuickShare key={props.meeting.id} {...props} />
}

function QuickShare({ meeting, isMeetingRecorded, grouped }: QuickShareLinkButtonProps) {
  const { publicShare, isLoading, isCreating, handleCopyLink, handleCreatePublicLink } = useShareLinks(meeting.id)
  const { hasBlockingIssues } = useResourceUsageBlockingIssues('MEETING_RECORD_SHARING')
  const [isCopied, setIsCopied] = useState(false)
  const [, runAlone] = useRunning()

  // Takes the "copied" state back after two seconds. Copying again within that time changes no
  // state, so the time still counts from the first copy. The cleanup stops the timer when the
  // component goes away.
  useEffect(() => {
    if (!isCopied) return undefined
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])

  async function copyPublicLink(): Promise<void> {
    // `publicShare` is undefined when no reusable share is known, and `handleCreatePublicLink`
    // gives undefined when it fails. In that last case nothing is copied.
    const share = publicShare ?? (await handleCreatePublicLink())
    if (share && (await handleCopyLink(share))) setIsCopied(true)
  }

  return (
    <ShareButtonWithTooltip
      isDisabled={!isMeetingRecorded || hasBlockingIssues}
      hasBlockingIssues={hasBlockingIssues}
      onResolveIssues={() => detach(window.desktopBridge.openExternal(getBillingUrl()), 'open the billing page')}
      isShared={publicShare !== undefined}
      isCopied={isCopied}
      grouped={grouped}
      isLoading={isLoading || isCreating}
      onClick={() => detach(runAlone(copyPublicLink), 'share the meeting')}
    />
  )
}
