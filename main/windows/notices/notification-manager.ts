/*
 * Takes in notices, passes them through a gate and decides whether they get a window of their own,
 * a badge or just a message to the main page. What the gate lets through comes back in
 * `#admitted`; a notice that the page shows itself waits in `#undecided` until it is known whether
 * the user sees that page. Clicks in a notice window return through `#executeAction`, which opens
 * links, extends a recording or tells the page. `setMainWindow` has to come before the first
 * notice, since it creates the window manager without which no notice window appears.
 */
import { hostPlatform } from '#native/host/host-platform.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import { dock } from '#native/shell/dock.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { NotificationAction, NotificationClick, NotificationDisplay, NotificationRecord } from '#shared/windows/notification-record.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { hasStoredToken } from '../../core/session/stored-session.ts'
import { isExternalUrlAllowed } from '../../core/shell/url-allow-lists.ts'
import { askForNotes } from '../ask-for-notes.ts'
import { tellMainPagePatiently } from '../tell-main-page.ts'
import { isMainPageSeen } from './main-page-in-sight.ts'
import { NotificationGate } from './notification-gate.ts'
import { NotificationWindowManager } from './notification-window-manager.ts'

const log = logger.child({ service: 'NotificationManager' })

const BADGE_CAP = 99

/** Only "custom", a window, does more than what every notice gets. */
const PRIORITY_DISPLAY: Record<NotificationRecord['priority'], NotificationDisplay[]> = {
  0: ['custom', 'sound'],
  1: ['custom', 'sound'],
  2: ['custom'],
  3: ['badge']
}

/** Something that raises notices while it runs. */
export interface NotificationAdapter {
  sourceId: string
  start(): void
  stop(): void
  isRunning(): boolean
  suppressNextPrompt?(meetingId?: string): void
}

/** The one way by which notices reach the user. It runs their sources, and carries out what the user picks. */
export class NotificationManagerImpl {
  /**
   * Each `sourceId` has to be unique, because the map keeps one adapter per id.
   */
  readonly #adapters = new Map<string, NotificationAdapter>()
  readonly #gate = new NotificationGate((record) => this.#admitted(record))
  /** What the page says itself, while it is found out whether the user sees that. */
  readonly #undecided = new Set<NotificationRecord>()
  #mainWindow: AppWindow | undefined
  #windows: NotificationWindowManager | undefined
  #isRecording = (): boolean => false
  #extendRecording = (): void => {}
  /**
   * Counts what was dispatched since the last focus, whether or not it got a window.
   */
  #unreadCount = 0

  /**
   * Passing undefined drops just the reference: notice windows that are open stay, and the next
   * main window goes on with the same window manager.
   */
  setMainWindow(window: AppWindow | undefined): void {
    this.#mainWindow = window
    if (!window) return
    // The getter is wrapped, not handed over, so that one set later by `setRecordingStateGetter`
    // still counts.
    this.#windows ??= new NotificationWindowManager(this.#executeAction, () => this.#isRecording())
    window.on('focus', () => {
      this.#clearBadge()
      // With the main window in front, the page tells these itself. Those still undecided are
      // dropped too, as `#dismiss` covers both.
      this.#dismiss(({ isOnPage }) => isOnPage === true)
    })
  }

  setRecordingStateGetter(isRecording: () => boolean): void {
    this.#isRecording = isRecording
  }

  setRecordingExtender(extend: () => void): void {
    this.#extendRecording = extend
  }

  registerAdapter(adapter: NotificationAdapter): void {
    this.#adapters.set(adapter.sourceId, adapter)
  }

  get isRunning(): boolean {
    return [...this.#adapters.values()].some((adapter) => adapter.isRunning())
  }

  startAll(): void {
    for (const adapter of this.#adapters.values()) adapter.start()
    log.info(`Started ${this.#adapters.size} adapter(s)`)
    // The spare window needs the window manager, so nothing is prepared if `setMainWindow` was not
    // called before.
    if (hasStoredToken()) this.#windows?.spare.prepareSoon()
  }

  stopAll(): void {
    for (const adapter of this.#adapters.values()) adapter.stop()
    log.info(`Stopped ${this.#adapters.size} adapter(s)`)
  }

  notify(record: NotificationRecord): void {
    log.info('Notification received: %s (category: %s)', record.id, record.category)
    // What the user set off skips the gate, the badge and the notice window; the page alone hears
    // of it.
    if (!record.userInitiated) return this.#gate.admit(record)
    log.info('Suppressed user-initiated confirmation: %s', record.id)
    sendToPage(this.#mainWindow, IPC_CHANNELS.NOTIFICATION_RECEIVED, record)
  }

  dismissByEntityId(entityId: string, sourceId?: string): void {
    // Without a `sourceId`, notices of every source about this entity go.
    this.#dismiss((record) => record.entityId === entityId && (!sourceId || record.source === sourceId))
  }

  dismissById(notificationId: string): void {
    this.#dismiss(({ id }) => id === notificationId)
  }

  /** Notices name meetings and people, which are nothing to the next user. */
  dismissAll(): void {
    this.#dismiss(() => true)
    this.#gate.clear()
  }

  broadcastRecordingState(isRecording: boolean): void {
    this.#windows?.broadcastRecordingState(isRecording)
  }

  cleanup(): void {
    this.#windows?.cleanup()
    this.#windows = undefined
    for (const adapter of this.#adapters.values()) adapter.stop()
    this.#adapters.clear()
    this.#gate.clear()
    this.#undecided.clear()
    // This has to come before the main window is let go, because outside macOS the flashing is
    // ended through that window.
    this.#clearBadge()
    this.#mainWindow = undefined
  }

  #dismiss(matches: (record: NotificationRecord) => boolean): void {
    // Removal from the set is also the cancellation: `#showUnlessSeen` finds its record gone after
    // the wait and stops.
    for (const record of this.#undecided) if (matches(record)) this.#undecided.delete(record)
    this.#windows?.dismiss(matches)
  }

  #admitted(record: NotificationRecord): void {
    if (record.isOnPage) detach(this.#showUnlessSeen(record), 'find out whether the page is seen')
    else this.#dispatchNotification(record)
  }

  async #showUnlessSeen(record: NotificationRecord): Promise<void> {
    // Entered before the wait, so that a dismissal, a focus or a cleanup in the meantime can still
    // take it out.
    this.#undecided.add(record)
    const isSeen = await isMainPageSeen()
    // The notice may have been taken back meanwhile.
    if (!this.#undecided.delete(record)) return
    // A page in sight gets the record alone, and the unread count stays as it is.
    if (isSeen) sendToPage(this.#mainWindow, IPC_CHANNELS.NOTIFICATION_RECEIVED, record)
    else this.#dispatchNotification(record)
  }

  #dispatchNotification(record: NotificationRecord): void {
    // An override replaces the list of the priority altogether. Priority 3 gives just "badge", so
    // no window opens, yet the notice is counted and sent to the page like the others.
    const methods = record.displayOverride ?? PRIORITY_DISPLAY[record.priority]
    log.info('Dispatching notification %s with methods: %s', record.id, methods.join(', '))
    if (methods.includes('custom')) {
      if (this.#windows) this.#windows.showCustomNotification(record)
      else log.warn('WindowManager not initialized, cannot show notification: %s', record.id)
    }
    this.#unreadCount++
    // The 99th unread notice shows "99", the 100th "99+". Other platforms show no number; there
    // the main window flashes unless it has the focus.
    if (hostPlatform() === 'darwin') dock.badge = this.#unreadCount > BADGE_CAP ? `${BADGE_CAP}+` : String(this.#unreadCount)
    else if (!this.#mainWindow?.isFocused) this.#mainWindow?.flash(true)
    sendToPage(this.#mainWindow, IPC_CHANNELS.NOTIFICATION_RECEIVED, record)
  }

  #clearBadge(): void {
    // With nothing unread, neither the dock nor the window is touched, so frequent focus events
    // cost nothing.
    if (this.#unreadCount === 0) return
    this.#unreadCount = 0
    if (hostPlatform() === 'darwin') dock.badge = ''
    else this.#mainWindow?.flash(false)
  }

  /**
   * An arrow field keeps `this` when it is handed to the window manager as a callback. A link that
   * is not on the allow list matches no branch, and the click then has no effect here.
   */
  readonly #executeAction = (record: NotificationRecord, action: NotificationAction): void => {
    const click = { notificationId: record.id, actionId: action.id, action }
    if (action.type === 'navigate') detach(this.#handleNavigate(click), 'carry out the click on a notification')
    else if (action.type === 'open_external' && action.target && isExternalUrlAllowed(action.target)) open(action.target, 'external')
    else if (action.type === 'recording_extend') {
      this.#extendRecording()
      sendToPage(this.#mainWindow, IPC_CHANNELS.NOTIFICATION_CLICKED, click)
    }
  }

  async #handleNavigate(click: NotificationClick): Promise<void> {
    // An action without params leaves all four undefined: no link is opened, and the page still
    // gets the click.
    const { meetingUrl, meetingId, variant, action } = click.action.params ?? {}
    // The call waits for nobody, the main window's page least of all.
    if (meetingUrl && isExternalUrlAllowed(meetingUrl)) {
      // The program that the link opens takes the microphone, which must not raise a second prompt.
      if (variant === 'scheduled_meeting') this.#suppressNextMeetingDetectionPrompt(meetingId)
      open(meetingUrl, 'meeting')
    }
    try {
      // An action whose name begins with "start_" is a request for notes and goes through
      // `askForNotes`. Without a name the click takes the other branch, whose patience has no end.
      if (action?.startsWith('start_')) await askForNotes(IPC_CHANNELS.NOTIFICATION_CLICKED, click)
      // What only opens a page is never too late.
      else await tellMainPagePatiently(() => () => {}, IPC_CHANNELS.NOTIFICATION_CLICKED, click)
    } catch (error) {
      log.error('Renderer not ready, skipping navigation', error)
    }
  }

  #suppressNextMeetingDetectionPrompt(meetingId: string | undefined): void {
    // Does nothing if no adapter is registered under this id or if it lacks the optional method.
    this.#adapters.get('meeting_detection')?.suppressNextPrompt?.(meetingId)
  }
}

/** A meeting's link can hold its password, so only its host is logged. */
function open(url: string, kind: 'external' | 'meeting'): void {
  // Both callers have put the link through `isExternalUrlAllowed` before. It is parsed here just
  // after a failure, to get the host.
  openUrl(url).catch((error: unknown) => log.error(`Failed to open ${kind} URL:`, new URL(url).host, error))
}

export const notificationManager = new NotificationManagerImpl()
