import type { InvokeChannel, SendChannel } from './channel-contract.ts'
import { IPC_CHANNELS } from './ipc-channels.ts'

/** The kinds of window that the app opens, each with a bridge of its own. */
export type WindowKind = 'main' | 'recording-nub' | 'source-picker' | 'live-transcript' | 'notification' | 'system-audio-overlay'

/** The calls and messages that belong to one of the small windows. All others are the main window's. */
const AUXILIARY_CHANNELS: Record<Exclude<WindowKind, 'main'>, readonly (InvokeChannel | SendChannel)[]> = {
  'recording-nub': [
    IPC_CHANNELS.RECORDING_NUB_GET_SNAPSHOT,
    IPC_CHANNELS.RECORDING_NUB_OPEN_MEETING,
    IPC_CHANNELS.RECORDING_NUB_OPEN_KIROA,
    IPC_CHANNELS.RECORDING_NUB_STOP_RECORDING,
    IPC_CHANNELS.RECORDING_NUB_CREATE_NOTE,
    IPC_CHANNELS.RECORDING_NUB_REPORT_INTERACTIVE_RECTS,
    IPC_CHANNELS.RECORDING_NUB_DRAG_START,
    IPC_CHANNELS.RECORDING_NUB_DRAG_END,
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_HOVER,
    IPC_CHANNELS.RECORDING_NUB_VIDEO_CONTROL
  ],
  'source-picker': [
    IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_GET_STATE,
    IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_REFRESH,
    IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_CHOOSE,
    IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_CLOSE,
    IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_OPEN_SETTINGS
  ],
  'live-transcript': [
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_GET_STATE,
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_CLOSE,
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_ALLOW_ACCESSIBILITY,
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_DISMISS_SPEAKER_NAMES,
    IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_OPEN_MEETING
  ],
  notification: [
    IPC_CHANNELS.NOTIFICATION_WINDOW_ACTION,
    IPC_CHANNELS.NOTIFICATION_WINDOW_REQUEST_RESIZE,
    IPC_CHANNELS.NOTIFICATION_WINDOW_SWIPE_MOVE,
    IPC_CHANNELS.NOTIFICATION_WINDOW_SWIPE_END
  ],
  'system-audio-overlay': [
    IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_READY,
    IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_DISMISS,
    IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_START_DRAG
  ]
}

const owners = new Map<string, string>(
  Object.entries(AUXILIARY_CHANNELS).flatMap(([window, channels]) => channels.map((channel) => [channel, window] as const))
)

/** Whether a page in this kind of window may call or post on a channel. Each channel is open to one kind only. */
export function isOpenTo(window: WindowKind, channel: string): boolean {
  return (owners.get(channel) ?? 'main') === window
}
