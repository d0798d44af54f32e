/** @unbuilt Only holds the place of the recording. */

import { useRecordingStore } from './state/recording-store.ts'

/**
 * Whether the app must not be restarted now: a recording is being started, is running, or has not yet saved and finished all
 * that it heard.
 */
export function useIsRecordingBusy(): boolean {
  return useRecordingStore(({ status, isReconnecting }) => status === 'recording' || status === 'synced' || isReconnecting)
}
