/*
 * Decides whether a prompt may alert the user now, and delivers the alert. The caller asks
 * withinAlertLimits first and then calls raiseAlert, which does not check the limits itself. Both
 * share a list of recent alert times that lives in memory only, while the limit for a contact
 * rests on lastNotifiedAt, which the caller must store.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { PendingSyncPrompt } from '#shared/texts/sync-prompts.ts'
import type { NotificationAction, NotificationRecord } from '#shared/windows/notification-record.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { notificationManager } from '../../windows/notices/notification-manager.ts'

const HOUR_MS = 60 * 60_000
const DAY_MS = 24 * HOUR_MS
const MAX_NOTIFICATIONS_PER_HOUR = 3
const NOTIFICATION_AUTO_DISMISS_MS = 20_000
const REVIEW: NotificationAction = { id: 'review_sync_prompt', label: 'Review', type: 'navigate', target: '/settings/imessage' }

let recentNotificationTimes: number[] = []

/** Once a day for a contact, and a few times an hour for all of them. */
export function withinAlertLimits({ lastNotifiedAt }: PendingSyncPrompt, now: number): boolean {
  // A contact without an earlier alert passes. After one at 10:00, the next may come at 10:00 the
  // following day, not a minute before.
  if (lastNotifiedAt && now - Date.parse(lastNotifiedAt) < DAY_MS) return false
  // The hour slides: alerts at 10:00, 10:10 and 10:50 hold back a fourth until 11:00, when the
  // first one drops out.
  recentNotificationTimes = recentNotificationTimes.filter((time) => now - time < HOUR_MS)
  return recentNotificationTimes.length < MAX_NOTIFICATIONS_PER_HOUR
}

/** In the main window when the user is there, else by a notice. */
export function raiseAlert(prompt: PendingSyncPrompt, now: number): void {
  // Without a main window the condition is undefined, so the notice is used.
  if (getMainWindow()?.isFocused) alertInApp(prompt)
  else notificationManager.notify(promptNotice(prompt, now))
  // Both kinds of alert count towards the hourly limit.
  recentNotificationTimes.push(now)
}

export function resetAlertBudget(): void {
  recentNotificationTimes = []
}

function alertInApp(prompt: PendingSyncPrompt): void {
  sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_PROMPT_ALERT, prompt)
}

function promptNotice({ contactId, contactName, handle }: PendingSyncPrompt, now: number): NotificationRecord {
  // The ids of notices stand in the log, where no handle may.
  const id = `imessage-sync-prompt-${contactId}-${now}`
  // The id is also the dedupKey. It contains the time, so a later alert about the same contact has
  // a key of its own.
  return {
    id,
    createdAt: now,
    category: 'system',
    priority: 2,
    autoDismissMs: NOTIFICATION_AUTO_DISMISS_MS,
    dedupKey: id,
    title: `Sync texts with ${contactName ?? handle}?`,
    body: 'New messages will sync to Kiroa. You choose whether earlier ones do too.',
    entityType: 'imessage_chat',
    entityId: handle,
    source: 'local',
    actions: [{ ...REVIEW, style: 'primary' }],
    defaultAction: REVIEW
  }
}
