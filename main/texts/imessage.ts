/** @unbuilt Only holds the place of text sync. */

import { refuseCalls } from '../core/channels/refuse-calls.ts'

export function registerImessageHandlers(): void {
  refuseCalls('imessage')
}

export function wireConnectionLifecycleHooks(): void {}

export function wireHistoryImportQueue(): void {}

export function resumeImessageConnection(): Promise<void> {
  return Promise.resolve()
}

export function wireLiveIngestWatcherAuthHooks(): void {}

export function wirePendingPrompts(): void {}

export function startLiveIngestWatcher(): void {}

export function stopLiveIngestWatcher(): void {}

export function disposePhotonReadiness(): Promise<void> {
  return Promise.resolve()
}

export function disposeConnectionLifecycle(): void {}

export function disposeHistoryImportSession(): Promise<void> {
  return Promise.resolve()
}
