/*
 * Takes a chosen source to a running capture within one turn of `serializeActivation`. Checks and
 * the folder come first, then the capture is published in `captureState` and the page gets its
 * grant, and last come metadata, sound, index entry and monitors. A failure before the publishing
 * just rejects; after it, `stopCapture` has to take the capture down again.
 */
import { randomUUID } from 'node:crypto'
import type { AppWindow } from '#native/shell/app-window.ts'
import type { CaptureStartOptions, CaptureStartResult } from '#shared/media/capture.ts'
import { log, mediaState, requireFeature, UNAVAILABLE } from '../media-state.ts'
import { accountRecordings, ensureRecordingIndexLoaded } from '../recordings/account-recordings.ts'
import { recordingDirectory } from '../recordings/recording-folders.ts'
import { createMeetingAudioStore } from '../session/audio-store.ts'
import { createCaptureStore, MEETING_DESKTOP_MAX_BYTES } from '../session/capture-store.ts'
import { makeFolder } from '../session/disk.ts'
import { monotonicNs } from '../session/monotonic-clock.ts'
import { requirePrivateFolder } from '../session/private-folder.ts'
import {
  assertScreenPermissionNotDenied,
  enumerateSources,
  sourceIsAllowed,
  sourceIsMonitored,
  sourceKind,
  sourcesAreFresh
} from '../sources/source-list.ts'
import { captureState, serializeActivation, unfinishedCapture, type ActiveCapture } from './active-capture.ts'
import { monitorCaptureEnvironment, monitorCaptureSource } from './capture-monitors.ts'
import { grantDisplay } from './display-grant.ts'
import { MeetingSound } from './meeting-sound.ts'
import { requestStop, stopCapture } from './stop-capture.ts'

/** Room for twice the longest recording. */
const MEETING_AUDIO_MAX_BYTES = 2 * 2 ** 30

/** Opens a session for a source that the user has chosen, and lets the page have its pictures. */
export function startCapture(owner: AppWindow, options: CaptureStartOptions): Promise<CaptureStartResult> {
  return serializeActivation(async () => {
    const { sourceId, meetingId, includeAudio = false } = options
    requireIdle()
    if (meetingId && (await ensureRecordingIndexLoaded()).meetingHasRecordedVideo(meetingId))
      throw new Error('meeting already has a video recording')
    requireAllowedSource(sourceId)
    const kind = sourceKind(sourceId)!
    // A fresh list spares a new enumeration, but the screen permission is still checked, as it may
    // have been denied since.
    const reusedSourceList = sourceIsMonitored(sourceId) && sourcesAreFresh(kind)
    await (reusedSourceList ? assertScreenPermissionNotDenied() : enumerateSources({ kinds: [kind] }))
    const directory = await prepareFolder(meetingId)
    // The turn keeps out other starts, resumes and stops, but not a sign-out, a quit or the
    // feature being switched off during the awaits above. So both checks are repeated, and no
    // await may come between them and the assignment to `captureState.capture`.
    requireIdle()
    requireAllowedSource(sourceId)

    const startedAt = performance.now()
    const capture = (captureState.capture = createCapture(owner, options, directory))
    // Must follow the assignment, since a request is answered only for the capture in
    // `captureState`. Its 15 seconds run on during the set-up.
    grantDisplay(capture)
    try {
      await setUp(capture, includeAudio)
    } catch (cause) {
      // Called directly because this operation already has the turn: awaiting `requestStop` here
      // would wait for a turn that cannot come before this one ends. An error of the stop is
      // swallowed so that the caller gets the first cause.
      await stopCapture(capture, 'start-error').catch(() => {})
      throw new Error('Could not initialize capture output', { cause })
    }
    log
      .child({ durationMs: Math.round(performance.now() - startedAt), audioRequested: includeAudio, reusedSourceList })
      .debug('MeetingMediaPoc capture setup complete')
    return capture.identity
  })
}

export function requireAllowedSource(sourceId: string): void {
  if (!sourceIsAllowed(sourceId)) throw new Error('select an allowed window or screen source')
}

/**
 * Throws unless a new capture may begin. One that is still being finalized blocks it as well.
 */
function requireIdle(): void {
  requireFeature()
  // A page that has not yet heard of a sign-out may have switched video on again.
  if (!accountRecordings().scope) throw new Error(UNAVAILABLE)
  if (captureState.shutdownRequested) throw new Error('capture unavailable while app is quitting')
  if (unfinishedCapture()) throw new Error('capture already active')
}

/** Only what exists already can be judged: another user could make the folder in between. */
async function prepareFolder(meetingId: string | undefined): Promise<string> {
  let directory
  try {
    directory = recordingDirectory(meetingId)
    await makeFolder(directory)
  } catch (cause) {
    throw new Error('Could not create capture output', { cause })
  }
  // Outside the `try`, so its error reaches the caller as it is, without the general message about
  // the output.
  await requirePrivateFolder(directory)
  return directory
}

function createCapture(owner: AppWindow, { sourceId, meetingId, format = 'webm' }: CaptureStartOptions, directory: string): ActiveCapture {
  const [recordingId, createdAt] = [randomUUID(), new Date().toISOString()]
  // Colons and dots become hyphens, so a time of `07:08:09.123Z` reads `07-08-09-123Z`, followed
  // by an underscore and the recording id.
  const sessionId = `${createdAt.replace(/[:.]/g, '-')}_${recordingId}`
  const store = createCaptureStore({ directory, sessionId, format, maxBytes: MEETING_DESKTOP_MAX_BYTES })
  const identity = { root: store.root, sessionId, recordingId, createdAt, format, meetingId }
  // Account and identity epoch are fixed here. When the capture ends, the epoch is compared with
  // the current one, and after a change the result is neither indexed nor told to the page.
  return {
    identity,
    identityEpoch: mediaState.identityEpoch,
    account: accountRecordings(),
    sourceId,
    owner,
    store,
    cleanups: [],
    suspended: false
  }
}

async function setUp(capture: ActiveCapture, includeAudio: boolean): Promise<void> {
  const { identity, store, sourceId } = capture
  const { recordingId, createdAt, format, meetingId } = identity
  const source = { id: sourceId, kind: sourceKind(sourceId) }
  // One reading serves both the metadata and the sound store, which gives picture and sound the
  // same zero point.
  const sessionStartMonotonicNs = monotonicNs()
  store.updateMetadata({
    source,
    schemaVersion: 1,
    recordingId,
    createdAt,
    format,
    meetingId,
    testMode: includeAudio ? 'live-meeting-media-poc' : 'settings-video-only-poc',
    sessionStartMonotonicNs,
    alignment: { status: 'unverified', uncertainty: 'unknown', reference: 'main_monotonic_ns' }
  })
  // Subscribes before the first await, so packets that arrive while the event and the index entry
  // are being written are kept too.
  if (includeAudio) keepMeetingAudio(capture, sessionStartMonotonicNs)
  await store.appendEvent({ type: 'started', source })
  // By this entry the recording is found after a crash.
  await capture.account.persistRecording({ ...identity, partial: false })
  monitorCaptureEnvironment(capture)
  monitorCaptureSource(capture)
}

function keepMeetingAudio(capture: ActiveCapture, sessionStartMonotonicNs: string): void {
  const store = createMeetingAudioStore({
    root: capture.store.root,
    relativeDirectory: 'raw',
    sessionStartMonotonicNs,
    maxBytes: MEETING_AUDIO_MAX_BYTES,
    // Only queues a stop. If the sound fails during the set-up, the stop waits for the start to
    // end, and does nothing when that has failed and taken the capture down already.
    onFailure: () => void requestStop(capture, 'write-error')
  })
  capture.sound = new MeetingSound(store)
  capture.store.updateMetadata({ audio: { requested: true, received: false, source: 'existing-meeting-capture', uncertainty: 'unknown' } })
}
