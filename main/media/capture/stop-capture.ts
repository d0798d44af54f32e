import { displayCapture } from '#native/shell/capture/display-capture.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { RecorderDiagnostic } from '#shared/media/capture-diagnostics.ts'
import type { CaptureResult, MeetingMediaEvent, MeetingMediaStopReason } from '#shared/media/capture.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { log, mediaState } from '../media-state.ts'
import { redactedExportReason } from '../redacted-reason.ts'
import type { FinalizedCapture } from '../session/capture-store.ts'
import { capturedBytes } from '../session/disk.ts'
import { sourceKind } from '../sources/source-list.ts'
import { captureState, serializeActivation, type ActiveCapture } from './active-capture.ts'
import { recordCaptureImpact } from './capture-monitors.ts'
import { dropDisplayGrant } from './display-grant.ts'

/** After any other reason something is missing. */
const ORDERLY_REASONS: MeetingMediaStopReason[] = ['user', 'meeting-ended', 'page-left']
const NOT_FINALIZED = 'Capture could not be finalized; partial output may be available.'
const NOT_INDEXED = 'Recording finished, but its local recovery index could not be saved.'

interface StopOptions {
  partial?: boolean
  recorderDiagnostic?: RecorderDiagnostic
  /** When its page has ended it, in milliseconds since the epoch. */
  endedAt?: number
}

type CaptureStopResult = FinalizedCapture & CaptureResult

/** Stops the capture of this session when its turn has come. Null when that is not the active one by then. */
export function stopSession(sessionId: string, reason: MeetingMediaStopReason, options?: StopOptions): Promise<CaptureStopResult | null> {
  return serializeActivation(() => {
    const { capture } = captureState
    return capture && capture.identity.sessionId === sessionId ? stopCapture(capture, reason, options) : null
  })
}

/** A stop that the page has not asked for. It never fails: log and page have been told by then. */
export async function requestStop(capture: ActiveCapture, reason: MeetingMediaStopReason, isStillDue = () => true): Promise<void> {
  const stop = () => (captureState.capture === capture && isStillDue() ? stopCapture(capture, reason, { partial: true }) : null)
  await serializeActivation(stop).catch(() => {})
}

/** Only for a caller that has the turn in `serializeActivation`. */
export async function stopCapture(
  capture: ActiveCapture,
  reason: MeetingMediaStopReason,
  options: StopOptions = {}
): Promise<CaptureStopResult> {
  const { sessionId, root } = capture.identity
  log.child({ sessionId, reason, sourceKind: sourceKind(capture.sourceId) }).info('MeetingMediaPoc capture stopping')
  recordCaptureImpact(capture, 'capture-stopping')
  captureState.capture = undefined
  captureState.finalizingCapture = capture
  // The page gives this reason too, for a last chunk that was only slow; its stops have no `partial`.
  const cannotWrite = reason === 'write-error' && options.partial
  tellOwner(capture, { type: 'stopping', sessionId, ...(cannotWrite && { cannotWrite }) })
  clearTimeout(capture.resumeTimer)
  dropDisplayGrant()
  for (const cleanUp of capture.cleanups) cleanUp()
  try {
    // The page has let go of the screen by then, unless it hangs.
    const result = await finalizeFiles(capture, reason, options).finally(() => displayCapture.endStreams())
    await keepResult(capture, result)
    return result
  } catch (cause) {
    log.child({ reason: redactedExportReason(cause, root) }).warn('Meeting media capture finalize failed')
    await keepRemains(capture)
    throw new Error(NOT_FINALIZED, { cause })
  } finally {
    captureState.finalizingCapture = undefined
  }
}

async function finalizeFiles(capture: ActiveCapture, reason: MeetingMediaStopReason, options: StopOptions): Promise<CaptureStopResult> {
  const { store, identity } = capture
  const { sessionId, recordingId, createdAt, meetingId } = identity
  const audio = await capture.sound?.finalize(options.endedAt)
  if (options.recorderDiagnostic && !store.failure) {
    store.updateMetadata({ recorderError: options.recorderDiagnostic })
    await store.appendEvent({ type: 'recorder-error', ...options.recorderDiagnostic }).catch(() => {})
  }
  const isPartial = !ORDERLY_REASONS.includes(reason) || options.partial || (audio && (audio.partial || !audio.received))
  const finalized = await store.finalize({ reason, ...(audio && { audio }), ...(isPartial && { partial: true }) })
  const { partial, bytes: videoBytes } = finalized
  log
    .child({ sessionId, recordingId, reason, partial, videoBytes, audioReceived: audio?.received ?? false })
    .info('MeetingMediaPoc capture finalized')
  return { ...finalized, audio, videoBytes, recordingId, createdAt, meetingId }
}

/** The page is told last, since it asks for the export at once. Another account is told nothing. */
async function keepResult(capture: ActiveCapture, { partial, videoBytes, audio }: CaptureStopResult): Promise<void> {
  const { account, identity } = capture
  if (!isOfThisSignIn(capture)) return
  const entry = { ...identity, partial, videoBytes }
  await account.load()
  let failure: Error | undefined
  if (!partial || videoBytes > 0) failure = await account.persistRecording(entry)
  // Sound alone stays in the index as the start has left it, so that its room is counted and can be freed.
  else if (!audio?.received) failure = await account.forgetRecording(identity.sessionId)
  if (!isOfThisSignIn(capture)) return
  account.add(entry)
  tellOwner(capture, { type: 'stopped', ...entry, audio })
  if (failure) tellOwner(capture, { type: 'error', sessionId: identity.sessionId, message: NOT_INDEXED })
}

async function keepRemains(capture: ActiveCapture): Promise<void> {
  const { account, identity, store } = capture
  if (!isOfThisSignIn(capture)) return
  const entry = { ...identity, partial: true, videoBytes: Math.max(store.bytes, await capturedBytes(store.capturePath)) }
  await account.load()
  await (entry.videoBytes > 0 ? account.persistRecording(entry) : account.forgetRecording(identity.sessionId))
  if (!isOfThisSignIn(capture)) return
  account.add(entry)
  tellOwner(capture, { type: 'error', sessionId: identity.sessionId, message: NOT_FINALIZED })
}

function isOfThisSignIn({ identityEpoch }: ActiveCapture): boolean {
  return identityEpoch === mediaState.identityEpoch
}

function tellOwner({ owner }: ActiveCapture, event: MeetingMediaEvent): void {
  sendToPage(owner, IPC_CHANNELS.MEETING_MEDIA_EVENT, event)
}
