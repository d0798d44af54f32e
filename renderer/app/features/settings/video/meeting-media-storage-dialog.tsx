/*
 * Presents the videos stored on this device in a dialog, preselects some to free space, and hands
 * the chosen session ids to the caller for deletion. The outer component guards the dialog against
 * closing, while VideoChoice holds the selection and checks it against the current recordings on
 * every render. Deleting itself happens in the caller, which reports back through the deleting and
 * error props and through a new usage.
 */
import { useState } from 'react'
import { translate, translatePlural } from '#packages/i18n/index.ts'
import { Button, Checkbox, Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '#packages/ui/index.ts'
import type { MeetingMediaStorageUsage, StoredRecording } from '#shared/media/meeting-recording.ts'
import { formatStorageBytes } from '../../media/storage/format-storage-bytes.ts'
import { suggestRecordingsToFree } from '../../media/storage/suggest-recordings-to-free.ts'
import { FailureLine } from '../failure-line.tsx'

interface MeetingMediaStorageDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  usage: MeetingMediaStorageUsage
  /**
   * Only used to work out the suggestion. The user may delete more or less than the limit calls
   * for.
   */
  limitGb: number
  deleting: boolean
  error: string | undefined
  onDelete: (sessionIds: string[]) => void
  /**
   * Keyed by meeting id, not by session id. A recording without a meeting, or with no title here,
   * is listed under its recording time.
   */
  meetingTitles: Map<string, string | undefined>
}

/** Lets the user choose which videos to delete from this device. */
export function MeetingMediaStorageDialog(props: MeetingMediaStorageDialogProps) {
  // While a deletion runs, requests to close are swallowed, so the dialog stays open and its
  // progress or error remains visible.
  const { open, onOpenChange, deleting } = props
  return (
    <Dialog open={open} onOpenChange={(isOpen) => deleting || onOpenChange(isOpen)}>
      <DialogContent closeButtonMuted={deleting} className="flex max-w-lg flex-col">
        <DialogHeader>
          <DialogTitle>{translate('desktop:meetingMediaStorage.dialogTitle', 'Free up space')}</DialogTitle>
          <DialogDescription>
            {translate(
              'desktop:meetingMediaStorage.dialogDescription',
              'Delete meeting videos saved on this device. Transcripts and notes are not affected. Deleted videos cannot be recovered.'
            )}
          </DialogDescription>
        </DialogHeader>
        <VideoChoice {...props} />
      </DialogContent>
    </Dialog>
  )
}

/** It suggests videos when the dialog opens and never again: that would tick some that the user has left out. */
function VideoChoice({ usage, limitGb, deleting, error, onDelete, onOpenChange, meetingTitles }: MeetingMediaStorageDialogProps) {
  const { recordings, usedBytes } = usage
  // The initializer runs only on mount, so a later change of usage or limit leaves the suggestion
  // as it was.
  const [suggestedIds] = useState(() => suggestRecordingsToFree(recordings, usedBytes, limitGb))
  const [selectedIds, setSelectedIds] = useState(suggestedIds)
  // Goes by the original suggestion rather than the current ticks. That is what keeps the order
  // stable: unticking a suggested video leaves it in the upper group.
  const isSuggested = ({ sessionId }: StoredRecording) => suggestedIds.includes(sessionId)
  // What is ticked must be in view. Lines don't move as the user ticks others.
  const listed = [...recordings.filter(isSuggested), ...recordings.filter((recording) => !isSuggested(recording))]
  // Looks up each ticked id among the current recordings and drops those that are gone or in use,
  // since an empty array adds nothing in flatMap. If a, b and c are ticked, b has become busy and
  // c no longer exists, only a remains.
  const selected = selectedIds.flatMap((id) => recordings.find(({ sessionId, busy }) => sessionId === id && !busy) ?? [])
  // Brings the stored ids in line during rendering, so that onDelete, which receives selectedIds,
  // isn't given dropped ones. The lengths match afterwards, which ends the extra render. A video
  // that was busy for a moment stays unticked once it is free again.
  if (selected.length < selectedIds.length) setSelectedIds(selected.map(({ sessionId }) => sessionId))

  // Selected videos without a copy elsewhere. Their number drives the warning above the buttons.
  const onlyHere = selected.filter(({ hasCopy }) => !hasCopy)

  // Ticking appends the id at the end. The order of the ids has no effect on the list, which is
  // sorted by suggestion.
  const toggle = (id: string) =>
    setSelectedIds(selectedIds.includes(id) ? selectedIds.filter((other) => other !== id) : [...selectedIds, id])

  return (
    <>
      {recordings.length === 0 ? (
        <p className="py-6 text-center text-table-cell text-secondary">
          {translate('desktop:meetingMediaStorage.empty', 'No videos are saved on this device.')}
        </p>
      ) : (
        <ul
          aria-label={translate('desktop:meetingMediaStorage.listLabel', 'Saved meeting videos')}
          className="max-h-80 min-h-0 divide-y overflow-y-auto rounded-container border"
        >
          {listed.map((recording) => (
            <VideoLine
              key={recording.sessionId}
              recording={recording}
              title={recording.meetingId && meetingTitles.get(recording.meetingId)}
              checked={selectedIds.includes(recording.sessionId)}
              disabled={recording.busy || deleting}
              onToggle={() => toggle(recording.sessionId)}
            />
          ))}
        </ul>
      )}
      {/* The warning has its place before it says something: the buttons would move away from under the pointer. */}
      {recordings.some(({ hasCopy }) => !hasCopy) && (
        <p role="status" className="min-h-5 text-table-cell text-warning">
          {onlyHere.length > 0 &&
            translatePlural('desktop:meetingMediaStorage.onlyHere', onlyHere.length, {
              one: '{{count}} of the selected videos plays only here, and would be gone for good.',
              other: '{{count}} of the selected videos play only here, and would be gone for good.'
            })}
        </p>
      )}
      <FailureLine text={error} />
      <DialogFooter>
        <Button variant="outline" disabled={deleting} onClick={() => onOpenChange(false)}>
          {translate('desktop:meetingMediaStorage.cancel', 'Cancel')}
        </Button>
        <Button variant="destructive" isLoading={deleting} disabled={selected.length === 0} onClick={() => onDelete(selectedIds)}>
          {deleting ? translate('desktop:meetingMediaStorage.deleting', 'Deleting…') : deleteLabel(selected)}
        </Button>
      </DialogFooter>
    </>
  )
}

interface VideoLineProps {
  recording: StoredRecording
  title: string | undefined
  checked: boolean
  disabled: boolean
  onToggle: () => void
}

/**
 * The remaining props, checked and disabled, go straight to the checkbox. The label wraps the
 * whole line, so a click on the title or the size toggles it too.
 */
function VideoLine({ recording, title, onToggle, ...checkbox }: VideoLineProps) {
  const time = formatRecordedAt(recording.createdAt)
  // The time is listed here only if there is a title, because otherwise it already serves as the
  // heading. Parts that don't apply are falsy and filtered out: an untitled recording that is busy
  // and has a copy reads "In use · Uploaded" in English.
  const details = [
    title && time,
    recording.busy && translate('desktop:meetingMediaStorage.busy', 'In use'),
    recording.hasCopy
      ? translate('desktop:meetingMediaStorage.uploaded', 'Uploaded')
      : translate('desktop:meetingMediaStorage.notUploaded', 'Plays only on this device')
  ]
    .filter(Boolean)
    .join(' · ')
  return (
    <li>
      <label className="flex items-center gap-3 px-3 py-2 text-table-cell has-enabled:cursor-pointer has-enabled:hover:bg-toggle-hover">
        <Checkbox {...checkbox} onCheckedChange={onToggle} />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{title || time}</span>
          <span className="block text-x-small text-secondary">{details}</span>
        </span>
        <span className="text-secondary tabular-nums">{formatStorageBytes(recording.bytes)}</span>
      </label>
    </li>
  )
}

function deleteLabel(selected: StoredRecording[]): string {
  if (selected.length === 0) return translate('desktop:meetingMediaStorage.deleteNone', 'Delete videos')
  return translatePlural(
    'desktop:meetingMediaStorage.deleteSelected',
    selected.length,
    { one: 'Delete {{count}} video · {{size}}', other: 'Delete {{count}} videos · {{size}}' },
    { size: formatStorageBytes(selected.reduce((sum, { bytes }) => sum + bytes, 0)) }
  )
}

/**
 * A date that can't be parsed is shown as the raw text instead of "Invalid Date". Otherwise the
 * format follows the locale of the runtime.
 */
function formatRecordedAt(createdAt: string): string {
  const date = new Date(createdAt)
  return Number.isNaN(date.getTime()) ? createdAt : date.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
}
