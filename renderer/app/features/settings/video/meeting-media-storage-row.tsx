/*
 * Shows how much of a chosen limit the meeting videos fill on this device, and opens a dialog for
 * deleting some. Usage comes from one hook and the limit from another; the row turns them into a
 * sentence, a bar and the props of the dialog. The dialog's choice comes back as session ids, goes
 * through the delete mutation, and either closes the dialog or leaves it open with an error.
 * Errors of saving and of deleting are kept apart, since they show in different places.
 */
import { HardDrive } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, Progress } from '#packages/ui/index.ts'
import type { MeetingMediaStorageUsage } from '#shared/media/meeting-recording.ts'
import { unwrapBridgeErrorMessage } from '../../media/errors/unwrap-bridge-error-message.ts'
import { formatStorageBytes } from '../../media/storage/format-storage-bytes.ts'
import {
  setMeetingMediaStorageLimitGb,
  storageLevel,
  storageLimitBytes,
  useMeetingMediaStorageLimitGb
} from '../../media/storage/storage-limit.ts'
import { useMeetingMediaStorage } from '../../media/storage/use-meeting-media-storage.ts'
import { useMeetingsWithRelationsByIds } from '../../meeting-records/use-meetings-with-relations-by-ids.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow } from '../settings-layout.tsx'
import { FailureLine } from '../failure-line.tsx'
import { MeetingMediaStorageDialog } from './meeting-media-storage-dialog.tsx'
import { MeetingMediaStorageLimitPicker } from './meeting-media-storage-limit-picker.tsx'

/**
 * Keyed by what storageLevel returns. The colour is set on the wrapper of the bar, so the text and
 * the bar's bg-current indicator take it together.
 */
const LEVEL_COLORS = { over: 'text-error', warning: 'text-warning', ok: 'text-secondary' }

/** How much room the videos take, how much they may, and the way to delete some. */
export function MeetingMediaStorageRow() {
  const { usage, error, deleteRecordings } = useMeetingMediaStorage()
  const limitGb = useMeetingMediaStorageLimitGb()
  const [saveError, setSaveError] = useState<string>()
  const [deleteError, setDeleteError] = useState<string>()
  const [isOpen, setIsOpen] = useState(false)
  // While the dialog is closed this passes undefined, which makes an empty list of ids, so titles
  // are asked for when somebody opens it.
  const meetingTitles = useMeetingTitles(isOpen ? usage : undefined)

  // The setter throws at once when it fails, so a plain try is enough. The new limit is not set
  // here: it comes back through useMeetingMediaStorageLimitGb.
  function saveLimit(chosen: number): void {
    try {
      setMeetingMediaStorageLimitGb(chosen)
      setSaveError(undefined)
    } catch (failure) {
      setSaveError(unwrapBridgeErrorMessage(failure))
    }
  }

  // The error of an earlier delete would otherwise greet the user when the dialog opens again.
  function openDialog(): void {
    setDeleteError(undefined)
    setIsOpen(true)
  }

  function deleteVideos(sessionIds: string[]): void {
    deleteRecordings.mutate(sessionIds, {
      onSuccess({ failedSessionIds }) {
        // A delete that succeeds may still have left some videos behind, so success alone does not
        // close the dialog. With one id in failedSessionIds it stays open and says why.
        if (failedSessionIds.length === 0) return setIsOpen(false)
        setDeleteError(
          translate('desktop:meetingMediaStorage.partialFailure', 'Some videos could not be deleted because they are in use or were moved.')
        )
      },
      onError: (failure) => setDeleteError(unwrapBridgeErrorMessage(failure))
    })
  }

  return (
    <div>
      <SettingsRow
        id="meetingVideoStorage"
        title={translate('desktop:meetingMediaStorage.title', 'Video storage limit')}
        description={describeUsage(usage, limitGb, error !== null)}
        leading={<RowIcon icon={HardDrive} />}
        action={<MeetingMediaStorageLimitPicker limitGb={limitGb} onSave={saveLimit} />}
      >
        <FailureLine text={saveError} />
      </SettingsRow>
      {usage && (
        <>
          <UsageBar usage={usage} limitGb={limitGb} onFreeUp={openDialog} />
          <MeetingMediaStorageDialog
            open={isOpen}
            onOpenChange={setIsOpen}
            usage={usage}
            limitGb={limitGb}
            deleting={deleteRecordings.isPending}
            error={deleteError}
            onDelete={deleteVideos}
            meetingTitles={meetingTitles}
          />
        </>
      )}
    </div>
  )
}

/**
 * Known usage wins over a failure, so figures that are already there stay when a later check
 * fails. The error and loading texts are for when there are none yet.
 */
function describeUsage(usage: MeetingMediaStorageUsage | undefined, limitGb: number, hasFailed: boolean): string {
  if (usage)
    return translate('desktop:meetingMediaStorage.usage', '{{used}} of {{limit}} used by meeting videos on this device.', {
      used: formatStorageBytes(usage.usedBytes),
      limit: `${limitGb} GB`
    })
  return hasFailed
    ? translate('desktop:meetingMediaStorage.usageError', 'Storage use could not be checked.')
    : translate('desktop:meetingMediaStorage.usageLoading', 'Checking storage use…')
}

function UsageBar({ usage, limitGb, onFreeUp }: { usage: MeetingMediaStorageUsage; limitGb: number; onFreeUp: () => void }) {
  const level = storageLevel(usage.usedBytes, limitGb)
  // Cut at 100 because the bar ends there: use at 0.924 of the limit gives 92, and use at 1.3 of
  // it gives 130, shown as 100. The level is taken from the bytes, not from this rounded number.
  const percent = Math.min(100, Math.round((usage.usedBytes / storageLimitBytes(limitGb)) * 100))
  const lines = {
    over: translate('desktop:meetingMediaStorage.over', 'Over your limit. Free up space from older videos.'),
    warning: translate('desktop:meetingMediaStorage.warning', 'Almost full ({{percent}}%). Free up space from older videos.', { percent }),
    ok: translate('desktop:meetingMediaStorage.ok', '{{percent}}% of your limit', { percent })
  }
  return (
    <div className={cn('flex flex-col gap-2 pt-1 pr-4 pb-3 pl-17', LEVEL_COLORS[level])}>
      <Progress
        aria-label={translate('desktop:meetingMediaStorage.progressLabel', 'Video storage used')}
        aria-valuenow={percent}
        value={percent}
        className="h-1.5"
        indicatorClassName="bg-current"
      />
      <div className="flex items-center justify-between gap-4">
        <p role={level === 'ok' ? undefined : 'status'} className="text-caption">
          {lines[level]}
        </p>
        <Button size="sm" variant={level === 'ok' ? 'ghost' : 'outline'} disabled={usage.recordings.length === 0} onClick={onFreeUp}>
          {translate('desktop:meetingMediaStorage.freeUp', 'Free up space')}
        </Button>
      </div>
    </div>
  )
}

/**
 * Gives the trimmed title for each known meeting id, or undefined for a meeting without one.
 */
function useMeetingTitles(usage: MeetingMediaStorageUsage | undefined): Map<string, string | undefined> {
  // The empty array makes flatMap drop recordings without a meeting, and the Set drops repeats: a,
  // none, a, b becomes a, b.
  const meetingIds = [...new Set(usage?.recordings.flatMap(({ meetingId }) => meetingId ?? []))]
  const { byId } = useMeetingsWithRelationsByIds(meetingIds, { hydrateUiFields: false })
  // A delete changes the question, and the titles must not go while it is asked again.
  const [known, setKnown] = useState(byId)
  // Setting state while rendering makes React render again at once. The comparison ends that after
  // one round, provided byId stays the same object until new data comes. An empty answer is passed
  // over, which keeps the old titles.
  if (byId.size > 0 && byId !== known) setKnown(byId)
  return new Map([...known].map(([id, meeting]) => [id, meeting.data.title?.trim()]))
}
