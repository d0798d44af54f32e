/*
 * Gathers the circumstances of a recording into one flat record and hands it to `logStructured`.
 * The permission may still be on its way, so gathering is asynchronous. Whatever fails on the way
 * becomes a warning, so callers need no error handling of their own.
 */
import { hostPlatform } from '#native/host/host-platform.ts'
import type { PermissionStatus, SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureSelection } from '#shared/recording/capture-mode.ts'
import { logger } from '../core/log/logger.ts'
import type { AudioOutputDetails } from '../core/sound/audio-output-details.ts'
import { getSystemAudioCaptureMethod } from '../core/sound/system-audio-method.ts'
import { resolveOutputDetails, type EchoCancellationBypassReason } from './audio-output.ts'
import { logStructured } from './structured-log.ts'

/** The settings of the echo canceller: its maker's or the native module's own. */
export type EchoCancellerConfigName = 'stock' | 'tuned'

export interface CaptureRouteArgs extends CaptureSelection {
  /**
   * If this promise rejects, the warning takes the place of the whole route entry.
   */
  systemAudioPermission: SystemAudioPermissionDetail | Promise<SystemAudioPermissionDetail>
  microphonePermission?: PermissionStatus
  echoCancellationBypass?: EchoCancellationBypassReason
  aecConfig?: EchoCancellerConfigName
}

const log = logger.child({ service: 'CaptureRoute' })

/** Logs by which way a recording hears, and under which circumstances. It never fails. */
export async function logCaptureRoute(event: 'capture-route-selected' | 'capture-route-changed', args: CaptureRouteArgs): Promise<void> {
  try {
    // The `await` has to stay inside the `try`, or a rejected permission would reach the caller.
    logStructured('CaptureRoute', 'capture_route', event, await captureRouteFields(args))
  } catch (error) {
    log.warn('Could not read the capture route for %s: %s', event, error)
  }
}

/** The default output, in the words of the log. */
export function outputRouteFields({ type, transport, matchedBy }: AudioOutputDetails): object {
  // The echo canceller's log spreads these fields too, so a new name here changes both kinds of
  // entry.
  return { outputType: type, transport, matchedBy }
}

async function captureRouteFields(args: CaptureRouteArgs): Promise<object> {
  const { mode, topology, systemAudioPermission, microphonePermission, echoCancellationBypass, aecConfig } = args
  // The output and the capture method are read before the wait for the permission, so they
  // describe the moment of the call. Optional fields without a value are left out, but a bypass of
  // "none" is logged.
  return {
    platform: hostPlatform(),
    ...outputRouteFields(resolveOutputDetails()),
    mode,
    topology,
    captureMethod: getSystemAudioCaptureMethod(),
    systemAudioPermission: await systemAudioPermission,
    ...(microphonePermission && { microphonePermission }),
    ...(echoCancellationBypass && { echoCancellationBypass }),
    ...(aecConfig && { aecConfig })
  }
}
