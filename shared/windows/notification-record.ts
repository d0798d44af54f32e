/** A notice to the user, as its source in the main process builds it. */
export interface NotificationRecord {
  id: string
  /** Milliseconds since the epoch. */
  createdAt: number
  category: 'meeting' | 'recording' | 'system' | 'email' | 'task' | 'sequence' | 'deal'
  /** 0 is the most urgent. */
  priority: 0 | 1 | 2 | 3
  /** Orders the notices that wait for a free window; the priority when absent. */
  queueRank?: number
  title: string
  body: string
  subtitle?: string
  /** The buttons, the primary one first. */
  actions: NotificationAction[]
  /** What a click on the notice itself does. */
  defaultAction?: NotificationAction
  entityType?: 'meeting_detection' | 'meeting' | 'chat' | 'imessage_chat'
  entityId?: string
  source: 'meeting_detection' | 'meeting_poller' | 'recording_events' | 'chat-completion' | 'local'
  dedupKey?: string
  groupId?: string
  /** Confirms something that the user did, so no window shows it. */
  userInitiated?: boolean
  /** The main window says it too, so a window of its own is only for whoever looks elsewhere. */
  isOnPage?: boolean
  displayOverride?: NotificationDisplay[]
  silent?: boolean
  autoDismissMs?: number
  analyticsKind?:
    'scheduled_meeting' | 'meeting_close' | 'silence_stop' | 'max_limit' | 'max_limit_warning' | 'recording_interrupted' | 'recording_quiet'
}

export type NotificationDisplay = 'custom' | 'sound' | 'badge'

export interface NotificationAction {
  id: string
  /** Missing where the notice's page has words of its own for it, as for a meeting. */
  label?: string
  type: 'navigate' | 'open_external' | 'recording_extend' | 'dismiss'
  /** A route of the main window's page, or a URL. */
  target?: string
  params?: Record<string, string>
  style?: 'primary'
}

/** An action of a notice that the main window's page has to carry out. */
export interface NotificationClick {
  notificationId: string
  actionId: string
  action: NotificationAction
}

/** What the page of a notice's window is given. */
export interface NotificationWindowData extends Pick<
  NotificationRecord,
  'id' | 'category' | 'title' | 'body' | 'subtitle' | 'autoDismissMs' | 'actions' | 'defaultAction'
> {
  /** The first action's params, and `isRecording` when a recording ran as the notice arrived. */
  metadata?: Record<string, string>
}

/** An offer to take notes. It stands at the top right, where every other notice stands at the top centre. */
export function isMeetingPrompt({ metadata }: NotificationWindowData): boolean {
  return metadata?.variant === 'meeting_detected' || metadata?.variant === 'scheduled_meeting'
}
