/*
 * Shows the drafts that the hook finds on this device, leaving out those whose meeting is already
 * among the `listed` entries. Each remaining draft becomes a row, and a press on it hands the
 * parent a route id made from the draft's own id, so a draft opens even if it has no meeting yet.
 */
import { CloudOff, FileText } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { meetingRouteIdForLocalDraft } from '../../notes/drafts/draft-route.ts'
import { useUnsyncedDrafts } from '../../notes/drafts/use-unsynced-drafts.ts'
import { PastRow, PastRowGroup } from './past-row.tsx'

/** The notes that only this device has. No other road may lead back to them. */
export function UnsyncedDrafts({ listed, onOpen }: { listed: MeetingEntry[]; onOpen(routeId: string): void }) {
  // The row of its meeting leads to the same note.
  const drafts = useUnsyncedDrafts().filter(({ meetingId }) => !listed.some(({ data }) => data.id === meetingId))
  // With drafts for m1 and m2 and m1 listed, one row stays. With both listed nothing is left, and
  // the heading must go too.
  if (drafts.length === 0) return null
  // Rows keep the order in which the hook gives the drafts.
  return (
    <PastRowGroup heading={translate('desktop:home.drafts.title', 'Not synced yet')}>
      {drafts.map(({ draftId, title, preview, createdAt }) => (
        <PastRow
          key={draftId}
          id={draftId}
          picture={
            <span className="grid size-8 shrink-0 place-items-center rounded-full bg-tertiary text-secondary">
              <FileText aria-hidden className="size-4" />
            </span>
          }
          title={title}
          details={preview}
          time={createdAt}
          mark={
            <span className="flex shrink-0 items-center gap-1.5 text-caption text-warning">
              <CloudOff aria-hidden className="size-3.5" />
              {translate('desktop:home.drafts.mark', 'On this device only')}
            </span>
          }
          onClick={() => onOpen(meetingRouteIdForLocalDraft(draftId))}
        />
      ))}
    </PastRowGroup>
  )
}
