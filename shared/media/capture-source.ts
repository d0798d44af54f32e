/** The name of the error when they cannot be listed, though the permission to record them is there. */
export const LISTING_FAILED = 'MeetingMediaListingFailed'
export const PERMISSION_DENIED = 'MeetingMediaPermissionDenied'
/** The system has not said whether they may be recorded. */
export const PERMISSION_TIMEOUT = 'MeetingMediaPermissionTimeout'

/** A screen or a window that can be recorded. */
export interface MeetingMediaSource {
  /** Begins "window:" or "screen:". */
  id: string
  kind: 'window' | 'screen'
  name: string
  thumbnailDataUrl: string | null
  /** Windows only. */
  appIconDataUrl?: string | null
  appName?: string
  /** Of what only the desktop can see: whether it asks its user which one is meant, or lacks the part that would. */
  portal?: 'asks' | 'missing'
  /** Screens only. */
  isPrimary?: boolean
  /** Device pixels; screens only. */
  resolution?: { width: number; height: number }
}
