/*
 * Types the bridge objects that page scripts find on `window`, so that their calls are checked
 * against the shared channel definitions.
 */
import type {
  LiveTranscriptBridge,
  NotificationBridge,
  RecordingNubBridge,
  SourcePickerBridge,
  SystemAudioOverlayBridge
} from '#shared/channels/auxiliary-bridges.ts'

declare global {
  /** Each page has only its own. */
  interface Window {
    readonly recordingNubAPI: RecordingNubBridge
    readonly recordingNubSourcePickerAPI: SourcePickerBridge
    readonly recordingNubTranscriptAPI: LiveTranscriptBridge
    /**
     * Optional, unlike the others: its users have to allow for undefined.
     */
    readonly notificationAPI?: NotificationBridge
    readonly systemAudioOverlay: SystemAudioOverlayBridge
  }
}
