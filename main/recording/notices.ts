import { refuseCalls } from '../core/channels/refuse-calls.ts'

/** Asks, some time after a meeting ended, whether its notes are wanted. */
export const meetingClosedNotifier = {
  cleanup(): void {}
}

export function registerNotificationHandlers(): void {
  refuseCalls('notification')
}

export function registerChatNotificationHandlers(): void {
  refuseCalls('chat')
}

export function registerNotificationAdapters(): void {}
