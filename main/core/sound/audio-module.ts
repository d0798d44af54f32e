import type { AudioModule, AudioOutputType, AudioRouteSnapshot } from '#native/audio/audio-module.ts'
import { loadAudioModule } from '#native/audio/load-audio-module.ts'
import { hostPlatform } from '#native/host/host-platform.ts'
import { logger } from '../log/logger.ts'
import { normalizeAudioOutputDetails, UNKNOWN_AUDIO_OUTPUT_DETAILS, type AudioOutputDetails } from './audio-output-details.ts'

/*
 * What the rest of the app asks of the native audio module. Only the macOS edition has one; without it, every question has
 * its neutral answer, since a recording must not fail for it.
 */

const log = logger.child({ service: 'AudioTap' })

let loadedModule: AudioModule | undefined
let permissionRequest: Promise<boolean> | undefined

/** The native audio module, if there is one. A failed load is tried again at the next call. */
export function loadModule(): AudioModule | undefined {
  if (loadedModule || hostPlatform() !== 'darwin') return loadedModule
  try {
    loadedModule = loadAudioModule()
    log.info('Loaded native audio-tap addon')
  } catch (error) {
    log.warn('Native audio-tap addon not available: %s', error)
  }
  return loadedModule
}

export function isProcessTapAvailable(): boolean {
  return loadModule()?.isAvailable() ?? false
}

export function getAudioCapturePermissionStatus(): string {
  return loadModule()?.getAudioCapturePermissionStatus() ?? 'unknown'
}

/** Asks the user for the computer's own sound. Who asks while the question is open gets the same answer. */
export function requestAudioCapturePermission(): Promise<boolean> {
  const module = loadModule()
  if (!module) return Promise.resolve(false)
  permissionRequest ??= new Promise<boolean>((resolve) => module.requestAudioCapturePermission(resolve))
    .catch((error: unknown) => {
      log.error('Failed to request system-audio permission: %s', error)
      return false
    })
    .finally(() => (permissionRequest = undefined))
  return permissionRequest
}

export function getAudioOutputType(): AudioOutputType {
  return loadModule()?.getAudioOutputType() ?? 'unknown'
}

export function getAudioOutputDetails(): AudioOutputDetails {
  const details = ask((module) => module.getAudioOutputDetails?.(), 'Failed to read audio output details: %s')
  return details === undefined ? UNKNOWN_AUDIO_OUTPUT_DETAILS : normalizeAudioOutputDetails(details)
}

export function getAudioRouteSnapshot(): AudioRouteSnapshot | undefined {
  return ask((module) => module.getAudioRouteSnapshot?.(), 'Unable to read audio route snapshot: %s')
}

/** Calls back each time that a default device changes, until the listener is removed. */
export function onHeadphoneChange(listener: (outputType: AudioOutputType) => void): void {
  loadModule()?.onHeadphoneChange(listener)
}

export function removeHeadphoneChangeListener(): void {
  loadModule()?.removeHeadphoneChangeListener()
}

export function isEchoCancellationAvailable(): boolean {
  return ask((module) => module.isEchoCancellationAvailable?.(), 'Echo cancellation availability check failed: %s') ?? false
}

/** 0 when there is none. */
export function getDefaultInputDeviceId(): number {
  return ask((module) => module.getDefaultInputDeviceId?.()) ?? 0
}

/** 0 when there is none. */
export function getDefaultOutputDeviceId(): number {
  return ask((module) => module.getDefaultOutputDeviceId?.()) ?? 0
}

/** Asks the module something that it may be unable to answer. Without a warning text, a failure goes unsaid. */
export function ask<Answer>(question: (module: AudioModule) => Answer | undefined, warning?: string): Answer | undefined {
  const module = loadModule()
  if (!module) return undefined
  try {
    return question(module)
  } catch (error) {
    if (warning) log.warn(warning, error)
    return undefined
  }
}
