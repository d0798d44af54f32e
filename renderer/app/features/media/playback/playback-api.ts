import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'

/** What a meeting's page asks of the main process to play its recordings. */
export type PlaybackApi = Pick<DesktopBridge['meetingMediaPoc'], 'listRecordings' | 'exportPlayback' | 'onEvent'>
