import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'

type MediaApi = DesktopBridge['meetingMediaPoc']

/** What a meeting's page asks of the main process to play its recordings. */
export type PlaybackApi = Pick<MediaApi, 'listRecordings' | 'exportPlayback' | 'onEvent'> & Partial<Pick<MediaApi, 'isAvailable'>>
