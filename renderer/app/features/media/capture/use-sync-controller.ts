/*
 * Lets a React component render from a meeting media controller's state and render again when that
 * state changes.
 */
import { useSyncExternalStore } from 'react'
import type { MeetingMediaCaptureState } from './capture-state.ts'
import type { MeetingMediaController } from './meeting-media-controller.ts'

/** A controller's state as a live value. */
export function useSyncController(controller: MeetingMediaController): MeetingMediaCaptureState {
  // React compares snapshots by identity, so getState must answer the same object until something
  // has changed.
  return useSyncExternalStore(controller.subscribe, controller.getState)
}
