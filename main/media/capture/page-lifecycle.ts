import type { AppWindow } from '#native/shell/app-window.ts'
import { displayCapture } from '#native/shell/capture/display-capture.ts'
import type { CaptureStartResult, ResumableCapture } from '#shared/media/capture.ts'
import { detach } from '../../core/detach.ts'
import { mediaState, requireFeature } from '../media-state.ts'
import { sourceKind } from '../sources/source-list.ts'
import { captureState, serializeActivation, type ActiveCapture } from './active-capture.ts'
import { recordCaptureImpact } from './capture-monitors.ts'
import { dropDisplayGrant, grantDisplay } from './display-grant.ts'
import { requireAllowedSource } from './start-capture.ts'
import { requestStop } from './stop-capture.ts'

// The page records the picture, so a capture has to follow what becomes of the page.

const RELOAD_RESUME_GRACE_MS = 30_000

const lifecycleWiredFor = new WeakSet<AppWindow>()

export function wireLifecycle(window: AppWindow): void {
  if (lifecycleWiredFor.has(window)) return
  lifecycleWiredFor.add(window)
  const onPageLost = (treat: (capture: ActiveCapture) => void) => (): void => {
    resetMeetingMediaFeatureFlag()
    if (captureState.capture?.owner === window) treat(captureState.capture)
  }
  window.once(
    'closed',
    onPageLost((capture) => void requestStop(capture, 'page-left'))
  )
  window.page.on('process-gone', onPageLost(suspendCapture))
  window.page.on('did-start-document', onPageLost(suspendCapture))
}

/** The pictures end at once: the stop that follows may have to wait for a disk. */
export function resetMeetingMediaFeatureFlag(): void {
  mediaState.featureEnabled = false
  dropDisplayGrant()
  detach(displayCapture.endStreams(), 'end the pictures of a capture')
}

/** A page that is loading says "off" until it knows better, so a suspended capture is left waiting. */
export function setFeatureEnabled(isEnabled: boolean): void {
  if (typeof isEnabled !== 'boolean') throw new Error('feature enabled must be a boolean')
  if (isEnabled) return void (mediaState.featureEnabled = true)
  resetMeetingMediaFeatureFlag()
  if (captureState.capture?.suspended === false) void requestStop(captureState.capture, 'page-left')
}

export function getResumableCapture(sender: AppWindow): ResumableCapture | null {
  const { capture } = captureState
  if (!capture?.suspended || capture.owner !== sender || capture.identityEpoch !== mediaState.identityEpoch) return null
  const { sessionId, format, meetingId } = capture.identity
  const { activeResolution: resolution, requestedResolution } = capture.videoCaptureDiagnostics ?? {}
  return { sessionId, sourceId: capture.sourceId, format, meetingId, resolution, requestedResolution }
}

/**
 * Goes on in a new video file: after a reload, or with another source once the page has lost the first. With an empty id the page has
 * none, and waits for its user's choice.
 */
export function resumeCapture(sender: AppWindow, sessionId: string, sourceId: string): Promise<CaptureStartResult> {
  if (typeof sessionId !== 'string') throw new Error('invalid capture session')
  return serializeActivation(async () => {
    requireFeature()
    const { capture } = captureState
    if (!capture || capture.identity.sessionId !== sessionId || capture.owner !== sender) throw new Error('no paused capture to resume')
    if (sourceId) {
      requireAllowedSource(sourceId)
      await capture.store.startSegment()
      // The page may have gone again meanwhile, and nobody would end a capture that seems to run.
      requireFeature()
    }
    if (capture.suspended) recordCaptureImpact(capture, 'renderer-resumed')
    clearTimeout(capture.resumeTimer)
    capture.suspended = false
    capture.sourceId = sourceId
    capture.lastVideoFrameAt = performance.now()
    capture.videoFramesStalledAt = undefined
    grantDisplay(capture)
    const type = sourceId ? 'video-resumed' : 'video-suspended'
    capture.store.appendEvent({ type, source: { id: sourceId, kind: sourceKind(sourceId) } }).catch(() => {})
    return capture.identity
  })
}

function suspendCapture(capture: ActiveCapture): void {
  if (capture.suspended) return
  capture.suspended = true
  recordCaptureImpact(capture, 'renderer-unavailable')
  capture.store.appendEvent({ type: 'video-suspended' }).catch(() => {})
  capture.resumeTimer = setTimeout(() => void requestStop(capture, 'page-left', () => capture.suspended), RELOAD_RESUME_GRACE_MS)
}
