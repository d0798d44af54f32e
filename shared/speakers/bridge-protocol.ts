/* What the browser extension and the app say to each other, through the host program: one JSON object a line. */

export const BRIDGE_PROTOCOL_VERSION = 1
export const MAX_BRIDGE_TEXT_LENGTH = 256
export const DEV_NATIVE_HOST_NAME = 'com.kiroa.browser_host.dev'
/** Follows from the key in the extension's manifest. */
export const DEV_EXTENSION_ID = 'dflliagleacococnhekjegfkkfippaej'

export type ExtensionReport =
  | {
      type: 'active-speaker-changed'
      participantId: string | null
      participantName: string | null
      selfSpeaking: boolean
      layout: 'tab' | 'pip' | null
    }
  | {
      type: 'meet-participants-changed'
      selfParticipantIds: string[]
      soleRemote: { participantId: string; participantName: string | null } | null
    }
  | { type: 'participant-count-changed'; participantCount: number | null }
  | { type: 'meeting-presence'; meetingCode: string | null; participantCount: number | null }
  | { type: 'meeting-ended' }

export type ExtensionMessage = ExtensionReport & { v: typeof BRIDGE_PROTOCOL_VERSION; observedAtMs: number }

export type DesktopMessage =
  | { type: 'status' | 'heartbeat'; recording: boolean; meetIdentification: boolean }
  | { type: 'recording-started'; recordingId: string; meetIdentification: boolean }
  | { type: 'recording-stopped' }
