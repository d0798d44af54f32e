/*
 * Keeps at most one pending permission to receive pictures and answers a page's display request
 * from it. A start or resume sets it, replacing an older one; a stop, a lost page or a successful
 * answer clears it.
 */
import type { CaptureSource } from '#native/shell/capture/capture-sources.ts'
import type { DisplayRequest } from '#native/shell/capture/display-capture.ts'
import { mediaState } from '../media-state.ts'
import { listedSource } from '../sources/source-list.ts'
import { captureState, type ActiveCapture } from './active-capture.ts'

const SOURCE_GRANT_TTL_MS = 15_000

/** A page gets pictures only of the source that it has just started or resumed a capture of, and only once. */
interface DisplayGrant {
  capture: ActiveCapture
  expiresAt: number
}

let pendingDisplayGrant: DisplayGrant | undefined

export function grantDisplay(capture: ActiveCapture): void {
  pendingDisplayGrant = { capture, expiresAt: Date.now() + SOURCE_GRANT_TTL_MS }
}

export function dropDisplayGrant(): void {
  pendingDisplayGrant = undefined
}

export function answerDisplayRequest({ page, wantsVideo, wantsAudio }: DisplayRequest): CaptureSource | undefined {
  if (!mediaState.featureEnabled || !pendingDisplayGrant || !wantsVideo || wantsAudio) return undefined
  const { capture, expiresAt } = pendingDisplayGrant
  // The grant counts only while its capture is the active one, so one that is being finalized gets
  // no pictures. A refusal here leaves the grant in place.
  if (Date.now() > expiresAt || capture !== captureState.capture || page !== capture.owner.page) return undefined
  const source = listedSource(capture.sourceId)
  if (source) dropDisplayGrant()
  return source
}
