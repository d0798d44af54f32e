/*
 * Types the calls of five small pages: the recording nub, source picker, live transcript,
 * notification and system audio overlay. State is read once through a promise where a getter
 * exists, and later changes come through subscriptions; actions return nothing, so a page sees
 * their effect only in later messages.
 */
import type { NubTranscriptState } from '../windows/live-transcript.ts'
import type { InteractiveRect, NubSnapshot, NubTranscriptHover } from '../windows/recording-nub.ts'
import type { SourcePickerState } from '../windows/source-picker.ts'

// All that each of the small pages may call.

/** Returns what ends the subscription. */
export type Subscribe<T> = (callback: (payload: T) => void) => () => void

export interface RecordingNubBridge {
  getSnapshot: () => Promise<NubSnapshot | null>
  onSnapshot: Subscribe<NubSnapshot>
  openMeeting: () => void
  openKiroa: () => void
  stopRecording: () => void
  createNote: () => void
  reportInteractiveRects: (rects: InteractiveRect[]) => void
  onPointerPresence: Subscribe<boolean>
  startDrag: () => void
  endDrag: () => void
  /**
   * Takes two plain values, while the channel `recording-nub:transcript-hover` carries one
   * NubTranscriptHover object.
   */
  setTranscriptHover: (inside: boolean, surface?: NubTranscriptHover['surface']) => void
  videoControl: () => void
}

export interface SourcePickerBridge {
  getState: () => Promise<SourcePickerState | null>
  onState: Subscribe<SourcePickerState>
  refresh: () => void
  choose: (sourceId: string) => void
  close: () => void
  openSettings: () => void
}

export interface LiveTranscriptBridge {
  getState: () => Promise<NubTranscriptState | null>
  /**
   * Null is a real state here, so a listener must handle it, unlike `onState` of the source
   * picker.
   */
  onState: Subscribe<NubTranscriptState | null>
  close: () => void
  allowAccessibility: () => void
  dismissSpeakerNamesPrompt: () => void
  openMeeting: () => void
}

export interface NotificationBridge {
  /**
   * The matching channel takes both ids in one object, `{ notificationId, actionId }`.
   */
  sendAction: (notificationId: string, actionId: string) => void
  onAnimateOut: (callback: () => void) => () => void
  onRecordingStateChanged: Subscribe<boolean>
  requestResize: (notificationId: string, height: number) => void
  swipeMove: (notificationId: string, offsetX: number) => void
  swipeEnd: (notificationId: string, dismiss: boolean) => void
}

export interface SystemAudioOverlayBridge {
  ready: () => void
  /** The app's picture, as a data URL. */
  onAppIcon: Subscribe<string>
  dismiss: () => void
  startDrag: () => void
}
