/*
 * Ties the channels on which the main window's page starts, stops, lists, exports and deletes
 * meeting videos to the functions that do the work. A call first has the fate of its page
 * followed, then meets the feature switch where the channel needs it, then a check of its values,
 * and only then reaches the capture or the recordings. Sign-in, sign-out and quitting come in
 * beside those calls and act on the same capture state and feature state. Starts and the final
 * stop at quitting share one queue, so their order is settled there.
 */
import type { AppWindow } from '#native/shell/app-window.ts'
import { displayCapture } from '#native/shell/capture/display-capture.ts'
import { schemes } from '#native/shell/schemes.ts'
import type { InvokeAnswer, InvokeArguments, InvokeChannel } from '#shared/channels/channel-contract.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { STOP_REASONS, type CaptureStartOptions } from '#shared/media/capture.ts'
import { answerMainWindow } from '../core/channels/page-calls.ts'
import { detach } from '../core/detach.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { setMeetingVideoRecordingProbe } from '../windows/menus/reload-window.ts'
import { captureState, serializeActivation } from './capture/active-capture.ts'
import { answerDisplayRequest } from './capture/display-grant.ts'
import {
  getResumableCapture,
  resetMeetingMediaFeatureFlag,
  resumeCapture,
  setFeatureEnabled,
  wireLifecycle
} from './capture/page-lifecycle.ts'
import { parseRecorderDiagnostic } from './capture/parse-diagnostics.ts'
import { startCapture } from './capture/start-capture.ts'
import { requestStop, stopCapture, stopSession } from './capture/stop-capture.ts'
import { appendChunk, appendVideoTimestamp, markVideoStarted } from './capture/video-intake.ts'
import { abandonExports } from './export/playback-export.ts'
import { mediaState, requireFeature } from './media-state.ts'
import { createMeetingMediaPreviewResponse } from './preview/preview-response.ts'
import { ensureRecordingIndexLoaded, forgetAccountRecordings } from './recordings/account-recordings.ts'
import { getLatestRecording, listRecordingsForMeeting } from './recordings/meeting-recordings.ts'
import { chooseOutputDirectory, revealOutput } from './recordings/output-folder.ts'
import { exportPlayback, resolveMeetingMediaPreviewPath } from './recordings/recording-playback.ts'
import { deleteRecordings, deleteRecordingsOfMeeting, finishDeletions, getStorageUsage } from './recordings/recording-storage.ts'
import { listMeetingMediaSourcesForPicker } from './sources/source-items.ts'
import { isCount, isPlainObject, isValidMeetingId, validFormat } from './value-checks.ts'

/**
 * A key outside this list refuses the whole start: { sourceId, resolution: '720p' } fails with
 * "invalid capture options" instead of losing its resolution unnoticed.
 */
const START_OPTIONS = ['sourceId', 'includeAudio', 'meetingId', 'format']

/** Meeting video as the main window's page reaches it. The page knows the refusals by their words. */
export function registerMeetingMediaPocHandlers(): void {
  // Without a capture the first comparison is undefined === false, so the answer is false. A
  // capture that waits for its page to reload, or has lost its source and holds '' in its place,
  // does not count as recording either.
  setMeetingVideoRecordingProbe(() => captureState.capture?.suspended === false && captureState.capture.sourceId !== '')
  // Registration does not wait for the list; a handler that needs it awaits the same function
  // itself.
  detach(ensureRecordingIndexLoaded(), 'load the list of recordings')
  answerCapturing()
  answerRecordings()
  displayCapture.setRequestHandler(answerDisplayRequest)
  schemes.handle('meeting-media', (request) => createMeetingMediaPreviewResponse(request, resolveMeetingMediaPreviewPath))
}

/** At every sign-in and sign-out. A running capture is finished, and stays its former account's. */
export function clearMeetingMediaRecordings(): void {
  resetMeetingMediaFeatureFlag()
  // Raised before the stop below is asked for, so what that stop still reports already belongs to
  // a former epoch.
  mediaState.identityEpoch++
  forgetAccountRecordings()
  // Not awaited: the pictures end at once, while the files are finished later.
  if (captureState.capture) void requestStop(captureState.capture, 'source-closed')
}

/** When the app quits. */
export async function finalizeMeetingMediaCapture(): Promise<void> {
  // Set before the stop is queued, so that a start still waiting in the queue is refused rather
  // than begun behind it.
  captureState.shutdownRequested = true
  // The capture is looked up when its turn comes, not now, and so includes one that an earlier
  // entry in the queue has just started.
  const stopped = serializeActivation(() => captureState.capture && stopCapture(captureState.capture, 'source-closed'))
  // A failed stop or export must not keep the deletions from being finished, hence allSettled.
  await Promise.allSettled([stopped, abandonExports()])
  // Awaiting the stop a second time costs nothing and passes its failure on to the caller, which
  // allSettled had swallowed.
  await Promise.all([stopped, finishDeletions()])
}

function answerCapturing(): void {
  answer(IPC_CHANNELS.MEETING_MEDIA_SET_FEATURE_ENABLED, setFeatureEnabled)
  answer(IPC_CHANNELS.MEETING_MEDIA_IS_AVAILABLE, () => mediaState.featureEnabled)
  answer(IPC_CHANNELS.MEETING_MEDIA_LIST_WINDOWS, listMeetingMediaSourcesForPicker)
  // Answers null while switched off, where a start throws.
  answer(IPC_CHANNELS.MEETING_MEDIA_CHOOSE_OUTPUT_DIRECTORY, () => (mediaState.featureEnabled ? chooseOutputDirectory() : null))
  answerWhileOn(IPC_CHANNELS.MEETING_MEDIA_START, (options) => startCapture(sender(), checkedOptions(options)))
  answer(IPC_CHANNELS.MEETING_MEDIA_APPEND_CHUNK, appendChunk)
  answer(IPC_CHANNELS.MEETING_MEDIA_APPEND_VIDEO_TIMESTAMP, appendVideoTimestamp)
  answer(IPC_CHANNELS.MEETING_MEDIA_STOP, (sessionId, reason = 'user', diagnostic, endedAt) => {
    if (!STOP_REASONS.includes(reason)) throw new Error('invalid stop reason')
    const recorderDiagnostic = parseRecorderDiagnostic(diagnostic)
    // An end time that is no count is dropped, not refused: with 'yesterday' the capture still
    // stops, and all of its sound is kept.
    return stopSession(sessionId, reason, { recorderDiagnostic, endedAt: isCount(endedAt) ? endedAt : undefined })
  })
  answer(IPC_CHANNELS.MEETING_MEDIA_GET_RESUMABLE_CAPTURE, () => getResumableCapture(sender()))
  answer(IPC_CHANNELS.MEETING_MEDIA_RESUME_CAPTURE, (sessionId, sourceId) => resumeCapture(sender(), sessionId, sourceId))
  answer(IPC_CHANNELS.MEETING_MEDIA_MARK_VIDEO_STARTED, markVideoStarted)
}

function answerRecordings(): void {
  answer(IPC_CHANNELS.MEETING_MEDIA_EXPORT_PLAYBACK, exportPlayback)
  answerWhileOn(IPC_CHANNELS.MEETING_MEDIA_GET_LATEST_RECORDING, (meetingId) => getLatestRecording(checkedMeetingId(meetingId)))
  answerWhileOn(IPC_CHANNELS.MEETING_MEDIA_LIST_RECORDINGS, (meetingId) => listRecordingsForMeeting(checkedMeetingId(meetingId)))
  // While switched off, this and the storage usage answer as if there were no recordings, so the
  // page needs no error handling for them.
  answer(IPC_CHANNELS.MEETING_MEDIA_LIST_MEETINGS_WITH_VIDEO, async () =>
    mediaState.featureEnabled ? (await ensureRecordingIndexLoaded()).meetingsWithVideo() : []
  )
  answer(IPC_CHANNELS.MEETING_MEDIA_GET_STORAGE_USAGE, () =>
    mediaState.featureEnabled ? getStorageUsage() : { usedBytes: 0, recordings: [] }
  )
  answerWhileOn(IPC_CHANNELS.MEETING_MEDIA_DELETE_RECORDINGS, deleteRecordings)
  // Also once meeting video has been switched off.
  answer(IPC_CHANNELS.MEETING_MEDIA_DELETE_OF_MEETING, (meetingId) => deleteRecordingsOfMeeting(checkedMeetingId(meetingId)))
  answerWhileOn(IPC_CHANNELS.MEETING_MEDIA_REVEAL_OUTPUT, revealOutput)
}

type Handler<C extends InvokeChannel> = (...args: InvokeArguments<C>) => InvokeAnswer<C> | Promise<InvokeAnswer<C>>

/** From its first call on, what becomes of a main window's page is followed. */
function answer<C extends InvokeChannel>(channel: C, handler: Handler<C>): void {
  answerMainWindow(channel, (...args) => {
    // Runs at every call and ahead of the handler, so even a call that is then refused has its
    // page followed. It must therefore bear being repeated for the same window.
    wireLifecycle(sender())
    return handler(...args)
  })
}

function answerWhileOn<C extends InvokeChannel>(channel: C, handler: Handler<C>): void {
  answer(channel, (...args) => {
    // Asked at each call, not at registration, so switching the feature off takes effect from the
    // next call on.
    requireFeature()
    return handler(...args)
  })
}

/** No other window gets as far as a handler. */
function sender(): AppWindow {
  return getMainWindow()!
}

function checkedOptions(options: CaptureStartOptions): CaptureStartOptions {
  // The declared type binds nobody at run time, as the values come from the page. The test for a
  // plain object stands first because the others read properties.
  if (!isPlainObject(options) || typeof options.sourceId !== 'string' || Object.keys(options).some((key) => !START_OPTIONS.includes(key)))
    throw new Error('invalid capture options')
  if (options.includeAudio !== undefined && typeof options.includeAudio !== 'boolean') throw new Error('invalid audio option')
  // A capture may go without a meeting, but null is not undefined and has to pass the check.
  if (options.meetingId !== undefined) checkedMeetingId(options.meetingId)
  if (!validFormat(options.format)) throw new Error('invalid recording format')
  return options
}

/**
 * Hands the ID back so that it can be checked within the call that uses it. An ID with a line
 * break or of 257 characters is refused.
 */
function checkedMeetingId(meetingId: string): string {
  if (!isValidMeetingId(meetingId)) throw new Error('invalid meeting ID')
  return meetingId
}
