/*
 * Draws the dialog in which a screen or window is picked, and starts its capture. The controller
 * gives the sources and the capture status, `useSourceList` refreshes them while picking is
 * possible, and the dialog itself keeps the shown kind and one chosen id for each kind. What is
 * shown is worked out from these at each render, so a source that leaves the list cannot be
 * started. `start` hands the chosen id to the controller and closes the dialog when that has
 * settled, unless the user has declined in the desktop's own question.
 */
import { AppWindow, AudioLines, Info, Laptop, Monitor, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import {
  Alert,
  AlertDescription,
  AsideDialog,
  Button,
  IconButton,
  isTextField,
  SegmentedControl,
  useFollowingState
} from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import { returnToNote } from '../../notes/editing/type-ahead.ts'
import { isCaptureBusy } from '../capture/capture-state.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { useSyncController } from '../capture/use-sync-controller.ts'
import { presentMeetingMediaError } from '../errors/present-meeting-media-error.ts'
import { SourceOptions } from './source-options.tsx'
import { useSourceList } from './use-source-list.ts'

type SourceKind = MeetingMediaSource['kind']

/**
 * `translate` runs here as the module loads, and so do the notes and titles below; the other texts
 * are looked up at each render.
 */
const KINDS = [
  { value: 'window', label: translate('desktop:windowCapture.windowTab', 'Window'), icon: <AppWindow aria-hidden className="size-4" /> },
  { value: 'screen', label: translate('desktop:windowCapture.screenTab', 'Full screen'), icon: <Monitor aria-hidden className="size-4" /> }
]

/**
 * Read by the current kind, so a new kind of source needs its note here.
 */
const SCOPE_NOTES = {
  window: translate('desktop:windowCapture.windowScopeNote', 'The whole window is recorded, including any browser tabs you switch to.'),
  screen: translate('desktop:windowCapture.screenScopeNote', 'Everything on this display is recorded, including notifications.')
}

export const PICKER_TITLE = translate('desktop:windowCapture.pickerTitleV2', 'Choose what to record')
export const SOUND_NOTE = translate('desktop:windowCapture.soundNote', 'Sound is being recorded already. Cancel skips only the video.')

interface WindowCapturePickerDialogProps {
  /**
   * The meeting that the capture is started for, and whose note gets the keyboard back.
   */
  meetingId: string
  controller: MeetingMediaController
  /**
   * The kind shown at an opening, "window" when left out.
   */
  initialKind?: SourceKind
  open: boolean
  /** The user has asked for it. Otherwise it opens by itself, in the middle of a call. */
  takesKeyboard?: boolean
  /**
   * Called with false alone: on Cancel, on closing, and after a start that was not declined.
   */
  onOpenChange: (open: boolean) => void
  onLeave?: () => void
}

/** Lets the user choose the screen or window to record. */
export function WindowCapturePickerDialog({
  meetingId,
  controller,
  initialKind = 'window',
  open,
  takesKeyboard,
  onOpenChange,
  onLeave
}: WindowCapturePickerDialogProps) {
  // `windows` holds the screens as well; `kind` tells them apart.
  const { status, windows, error: captureError } = useSyncController(controller)
  const isBusy = isCaptureBusy(status)
  // Cancel is locked during the start alone, while the other controls are locked for as long as
  // the capture is busy.
  const isStarting = status === 'starting'
  // A start that fails ends before the dialog closes. A listing in between would wipe its reason out.
  const [isLeaving, setIsLeaving] = useState(false)
  const list = useSourceList(controller, open && !isBusy && !isLeaving)
  // While the dialog is open the given value is `initialKind`. While it is closed the value is
  // false and the current kind stays, so "screen" remains "screen" as the dialog goes away. There
  // is no current kind at first, and `initialKind` fills in.
  const [kind, setKind] = useFollowingState(open && initialKind, (given, current?: SourceKind) => given || (current ?? initialKind))
  // One id for each kind, as in window "window:2:0" and screen "screen:0:0", so that a look at the
  // other tab loses neither.
  const [selectedIds, setSelectedIds] = useState<Partial<Record<SourceKind, string>>>({})

  // An outdated list offers nothing, since its sources may have gone since.
  const sources = list.isOutdated ? [] : windows.filter((source) => source.kind === kind)
  // Looked up in the list on show, not remembered as an object. Without a match it is undefined,
  // which disables the start button.
  const selected = sources.find(({ id }) => id === selectedIds[kind])
  // Compared with the sources of both kinds, since the choice under the other tab must not count
  // as gone. Entries that were cleared before are skipped.
  const gone = Object.entries(selectedIds).find(([, selectedId]) => selectedId && !windows.some(({ id }) => id === selectedId))
  // Setting state while rendering makes React render again at once. This ends because a cleared
  // entry is no longer found; two lost ids take two passes. Without the clearing, a source that
  // came back later would be chosen again unasked.
  if (gone && !isBusy) setSelectedIds({ ...selectedIds, [gone[0]]: undefined })
  // A problem with the list goes first. The capture's own error counts only in the state "error".
  const error = list.error ?? (status === 'error' ? captureError : null)
  // Fills the placeholder of the texts below: "window" gives "Available windows".
  const sourceType = { sourceType: kind }

  async function start({ id, portal }: MeetingMediaSource): Promise<void> {
    // Set before the controller is called, so that no listing starts once the capture has failed
    // but the dialog is still open.
    setIsLeaving(true)
    // Done before the wait, while the focus is still where the user had it at the press. Someone
    // who is typing in a text field keeps the keyboard.
    if (!isTextField(document.activeElement)) returnToNote(meetingId)
    // The outcome is read afterwards from `getState()`, because `status` in this closure is still
    // that of the render in which the button was pressed.
    await controller.start(id, meetingId)
    // Whoever has cancelled the desktop's question has the choice again.
    const isDeclined = portal && controller.getState().status === 'stopped'
    // A start that failed closes the dialog too; its reason stays in the controller and is shown
    // at the next opening.
    if (!isDeclined) onOpenChange(false)
    // Comes after the request to close, or a listing could begin while the dialog still counts as
    // open. After a declined start it lets the list be refreshed again.
    setIsLeaving(false)
  }

  return (
    <AsideDialog
      open={open}
      takesKeyboard={takesKeyboard}
      onClose={() => onOpenChange(false)}
      onLeave={onLeave}
      title={PICKER_TITLE}
      onFocusLost={() => returnToNote(meetingId)}
      footer={
        <>
          <Button variant="outline" disabled={isStarting} onClick={() => onOpenChange(false)}>
            {translate('desktop:windowCapture.cancel', 'Cancel')}
          </Button>
          <Button isLoading={isStarting} disabled={!selected || isBusy} onClick={selected && (() => void start(selected))}>
            {isStarting
              ? translate('desktop:windowCapture.starting', 'Starting…')
              : translate('desktop:windowCapture.start', 'Start recording')}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-1.5">
        <p className="flex items-center gap-1.5 text-x-small font-medium">
          <AudioLines aria-hidden className="size-4 shrink-0 text-(--badge-green-dot)" />
          {SOUND_NOTE}
        </p>
        <p className="flex gap-1.5 text-x-small text-secondary">
          <Laptop aria-hidden className="size-4 shrink-0" />
          {translate('desktop:windowCapture.pickerDescriptionV3', 'Saved on this device first. You choose whether to upload it to Kiroa.')}
        </p>
      </div>
      <div className="flex items-center justify-between">
        <SegmentedControl
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the control draws its own element
          role="group"
          aria-label={translate('desktop:windowCapture.captureType', 'Capture type')}
          size="sm"
          segments={KINDS}
          value={kind}
          disabled={isBusy}
          onChange={(picked) => setKind(picked as SourceKind)}
        />
        <IconButton
          variant="ghost"
          size="md"
          icon={RefreshCw}
          tooltip={translate('desktop:windowCapture.refresh', 'Refresh')}
          disabled={isBusy}
          isLoading={list.isRefreshing}
          onClick={list.refresh}
        />
      </div>
      <div className="-mx-2 min-h-34 flex-1 overflow-y-auto">
        {sources.length > 0 ? (
          <SourceOptions
            label={translate('desktop:windowCapture.availableSources', 'Available {{sourceType}}s', sourceType)}
            sources={sources}
            selectedId={selected?.id}
            disabled={isBusy}
            onSelect={({ id }) => setSelectedIds({ ...selectedIds, [kind]: id })}
          />
        ) : (
          <output className="flex h-full items-center justify-center text-center text-table-cell text-secondary">
            {list.isRefreshing
              ? translate('desktop:windowCapture.loadingSources', 'Loading {{sourceType}}s…', sourceType)
              : translate(
                  'desktop:windowCapture.emptySources',
                  'No {{sourceType}}s are available. Open the source and refresh to try again.',
                  sourceType
                )}
          </output>
        )}
      </div>
      {error && (
        <Alert variant="destructive">
          <AlertDescription className="flex items-center justify-between gap-4">
            {error}
            {presentMeetingMediaError(error).canRequestScreenPermission && (
              <Button variant="outline" size="sm" disabled={isBusy || list.isRequestingPermission} onClick={list.requestPermission}>
                {list.isRequestingPermission
                  ? translate('desktop:windowCapture.requestingPermission', 'Requesting permission…')
                  : translate('desktop:windowCapture.allowScreenRecording', 'Allow screen recording')}
              </Button>
            )}
          </AlertDescription>
        </Alert>
      )}
      <p className="flex items-center gap-1.5 text-x-small text-secondary">
        <Info aria-hidden className="size-4 shrink-0" />
        {SCOPE_NOTES[kind]}
      </p>
    </AsideDialog>
  )
}
