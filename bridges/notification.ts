/*
 * Lets a notice's page report actions, sizes and swipes, and hear when to animate out or that the
 * recording state changed. The reports are sent without an answer and carry the notice's id, so
 * the receiving side can tell which notice is meant.
 */
import type { NotificationBridge } from '#shared/channels/auxiliary-bridges.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'

export const exposedAs = 'notificationAPI'

/** The bridge of a notice's window. */
export default function createNotificationBridge({ send, on }: BridgeShell): NotificationBridge {
  return {
    sendAction: (notificationId, actionId) => send('notification-window:action', { notificationId, actionId }),
    onAnimateOut: (callback) => on('notification-window:animate-out', callback),
    onRecordingStateChanged: (callback) => on('notification-window:recording-state', callback),
    requestResize: (notificationId, height) => send('notification-window:request-resize', { notificationId, height }),
    swipeMove: (notificationId, offsetX) => send('notification-window:swipe-move', { notificationId, offsetX }),
    swipeEnd: (notificationId, dismiss) => send('notification-window:swipe-end', { notificationId, dismiss })
  }
}
