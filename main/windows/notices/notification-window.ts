/*
 * Shows one notice in a floating window that was opened beforehand, and handles its buttons,
 * swipes, height and time limit. `show` finds the display, has the stack laid out, loads the page
 * and then makes the window visible. Messages from the page are checked against the notice's id
 * before they act. The ways out that animate meet in `animateOutAndDestroy`, which reports to the
 * owner once; `destroy` ends the window without that. `#isDestroying` is set on both ways and
 * stops work that was still waiting.
 */
import * as z from 'zod'
import type { Display } from '#native/shell/display.ts'
import type { FloatingWindow } from '#native/shell/floating-window.ts'
import { contains, type Cursor, type Rectangle } from '#native/shell/geometry.ts'
import { screens } from '#native/shell/screens.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { isMeetingPrompt, type NotificationWindowData } from '#shared/windows/notification-record.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { clampDimension, keepAppInDock, loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { AuxiliaryWindowListeners } from '../auxiliary/auxiliary-window-listeners.ts'
import { mainWindowInSight } from './main-page-in-sight.ts'
import { getPosition, meetingPromptRelativeLevel, OUTER_SIZES, promptArea, type NotificationPlacement } from './notification-placement.ts'
import type { OpeningWindow } from './spare-window.ts'

const log = logger.child({ service: 'NotificationWindow' })

const ANIMATION_DURATION_MS = 200
const COMPETING_PROMPT_RAISE_INTERVAL_MS = 500
const HOVER_LOOK_INTERVAL_MS = 500
const MAX_RESIZE_HEIGHT_PX = 2000

/**
 * The literal ties a message to this notice: a payload with another id does not match the schema.
 */
const actionPayloadSchema = (notificationId: string) =>
  z.object({ notificationId: z.literal(notificationId), actionId: z.string().check(z.minLength(1)) })
const swipeMovePayloadSchema = (notificationId: string) => z.object({ notificationId: z.literal(notificationId), offsetX: z.number() })
const swipeEndPayloadSchema = (notificationId: string) => z.object({ notificationId: z.literal(notificationId), dismiss: z.boolean() })
const resizeRequestSchema = (notificationId: string) =>
  z.object({ notificationId: z.literal(notificationId), height: z.number().check(z.gte(0), z.lte(MAX_RESIZE_HEIGHT_PX)) })

type DismissReason = 'action' | 'auto_dismiss' | 'swipe' | 'entity_dismissed' | 'closed'

export interface NotificationWindowCallbacks {
  /**
   * The answer decides whether the window slides out or stays open for more clicks.
   */
  onAction(actionId: string): { shouldDismiss: boolean }
  /** Its display is known, or it has another height: its stack has to be laid out. */
  onLayout(): void
  onDismissed(): void
}

/** One notice on the screen, from its arrival until it has slid out. */
export class NotificationWindow {
  readonly placement: NotificationPlacement
  readonly #data: NotificationWindowData
  readonly #callbacks: NotificationWindowCallbacks
  readonly #window: FloatingWindow
  readonly #loaded: Promise<void>
  readonly #listeners = new AuxiliaryWindowListeners(() => this.#window)
  /** The display that the pointer was on when the notice came. */
  #displayId: string | undefined
  /** Where the main window stood then, if it was in sight. */
  #mainWindow: Rectangle | undefined
  /**
   * The window's x before the swipe began; undefined while nobody swipes.
   */
  #swipeBase: number | undefined
  /**
   * Undefined until the window is visible, which is how `#closed` tells a failed start from a
   * later crash.
   */
  #shownAt: number | undefined
  #timers: NodeJS.Timeout[] = []
  #isDestroying = false
  #isAnswered = false

  constructor(data: NotificationWindowData, { window, loaded }: OpeningWindow, callbacks: NotificationWindowCallbacks) {
    this.placement = isMeetingPrompt(data) ? 'top-right' : 'top-center'
    this.#data = data
    this.#callbacks = callbacks
    this.#window = window
    this.#loaded = loaded
    window.setBounds(OUTER_SIZES[this.placement])
    window.once('closed', () => this.#closed())
    this.#listeners
      .onPayload(IPC_CHANNELS.NOTIFICATION_WINDOW_ACTION, actionPayloadSchema(data.id), ({ actionId }) => this.#act(actionId))
      .onPayload(IPC_CHANNELS.NOTIFICATION_WINDOW_SWIPE_MOVE, swipeMovePayloadSchema(data.id), ({ offsetX }) =>
        this.#applySwipeOffset(offsetX)
      )
      .onPayload(IPC_CHANNELS.NOTIFICATION_WINDOW_SWIPE_END, swipeEndPayloadSchema(data.id), ({ dismiss }) => this.#endSwipe(dismiss))
      .onPayload(IPC_CHANNELS.NOTIFICATION_WINDOW_REQUEST_RESIZE, resizeRequestSchema(data.id), ({ height }) =>
        this.#resizeToContentHeight(height)
      )
  }

  get destroying(): boolean {
    return this.#isDestroying
  }

  get outerHeight(): number {
    return this.#window.bounds.height
  }

  /** None until the window knows where it belongs. */
  get displayId(): string | undefined {
    return this.#displayId
  }

  async show(): Promise<void> {
    const { id, autoDismissMs } = this.#data
    // The three waits run side by side. The last one's result is not used, but its failure makes
    // `show` fail.
    const [cursor, mainWindow] = await Promise.all([screens.cursor(), mainWindowInSight(), this.#loaded])
    // A dismissal may have come during the wait, here and again after loading; going on would show
    // a notice that was taken back.
    if (this.#isDestroying) return
    this.#mainWindow = mainWindow
    this.resolveDisplay(cursor)
    // The window gets its place while it is still hidden, so it does not jump once visible.
    this.#callbacks.onLayout()
    await loadAuxiliaryWindow(this.#window, 'notification', encodeURIComponent(JSON.stringify(this.#data)))
    if (this.#isDestroying) return
    keepAppInDock()
    this.#window.showInactive()
    if (this.placement === 'top-right') {
      this.#raiseAboveCompetingPrompts()
      // Other programs may raise their prompts later, so once is not enough. The timer ends with
      // the others in `#beginToLeave`.
      this.#timers.push(setInterval(() => detach(this.#raiseUnlessHovered(), 'raise a meeting prompt'), COMPETING_PROMPT_RAISE_INTERVAL_MS))
    }
    this.#shownAt = Date.now()
    log.info('Notification window shown: %s (bounds: %s, displayId: %s)', id, JSON.stringify(this.#window.bounds), this.#displayId)
    // Without a time, or with 0, the notice stays until something else closes it.
    if (autoDismissMs) this.#dismissAfter(autoDismissMs)
  }

  /** The notice keeps its display while that exists, and else takes the pointer's. */
  resolveDisplay(cursor: Cursor): void {
    this.#displayId = (this.#display ?? this.#displayInUse(cursor)).id
  }

  updatePosition(stackOffset: number): void {
    const display = this.#display
    if (!display || this.#isDestroying) return
    const isPrompt = this.placement === 'top-right'
    // A prompt avoids the main window's top bar just when that window was in sight at its arrival;
    // other notices get the whole work area.
    const area = isPrompt && this.#mainWindow ? promptArea(display.workArea, this.#mainWindow) : display.workArea
    this.#window.setBounds(getPosition(this.placement, area, stackOffset))
  }

  sendRecordingState(isRecording: boolean): void {
    if (!this.#isDestroying) sendToPage(this.#window, IPC_CHANNELS.NOTIFICATION_WINDOW_RECORDING_STATE, isRecording)
  }

  animateOutAndDestroy(reason: DismissReason): void {
    // Several causes can meet, such as a click and the time limit; the first one wins and the rest
    // do nothing.
    if (this.#isDestroying) return
    this.#beginToLeave()
    const visibleMs = this.#shownAt === undefined ? 'never_shown' : Date.now() - this.#shownAt
    log.info('Notification window dismissed: %s (reason: %s, visibleMs: %s)', this.#data.id, reason, visibleMs)
    // With the window gone there is no animation to wait for, so the place is freed at once.
    if (this.#window.isDestroyed) return this.#callbacks.onDismissed()
    sendToPage(this.#window, IPC_CHANNELS.NOTIFICATION_WINDOW_ANIMATE_OUT)
    const finish = (): void => {
      this.#window.destroy()
      this.#callbacks.onDismissed()
    }
    // Added after `#beginToLeave` has emptied the list, so it survives that, while a later
    // `destroy` still cancels it and its report.
    this.#timers.push(setTimeout(finish, ANIMATION_DURATION_MS))
  }

  /** At once, and without a report. */
  destroy(): void {
    this.#beginToLeave()
    this.#window.destroy()
  }

  get #display(): Display | undefined {
    // Undefined before the first `resolveDisplay` and after the display was unplugged.
    return screens.displays.find(({ id }) => id === this.#displayId)
  }

  /** A lost pointer may have left its last place hours ago. */
  #displayInUse(cursor: Cursor): Display {
    if (!cursor.isLost) return screens.nearest(cursor)
    return this.#mainWindow ? screens.matching(this.#mainWindow) : screens.primary
  }

  #beginToLeave(): void {
    this.#isDestroying = true
    // The list also holds an interval, which `clearTimeout` ends just as well in Node.
    for (const timer of this.#timers.splice(0)) clearTimeout(timer)
  }

  /** A notice whose page has crashed must not keep the place of the next. Before it is shown, `show` fails instead. */
  #closed(): void {
    this.#listeners.teardown()
    if (this.#shownAt !== undefined) this.animateOutAndDestroy('closed')
  }

  #act(actionId: string): void {
    // A notice on its way out still takes an answer, but not the second half of a double click.
    if (this.#isAnswered) return
    const { shouldDismiss } = this.#callbacks.onAction(actionId)
    // An action that leaves the notice open does not count as the answer, so its buttons go on
    // working.
    this.#isAnswered = shouldDismiss
    log.info('Notification action clicked: %s (action: %s)', this.#data.id, actionId)
    if (shouldDismiss) this.animateOutAndDestroy('action')
  }

  #raiseAboveCompetingPrompts(): void {
    this.#window.setAlwaysOnTop('screen-saver', meetingPromptRelativeLevel())
    this.#window.moveToTop()
  }

  /** Under the pointer, a raised notice would come to lie over its own tooltip. */
  async #raiseUnlessHovered(): Promise<void> {
    if (!(await this.#isHovered())) this.#raiseAboveCompetingPrompts()
  }

  #dismissAfter(ms: number): void {
    this.#timers.push(setTimeout(() => detach(this.#dismissUnlessHovered(), 'dismiss a notice in time'), ms))
  }

  /** Somebody may be about to press its button. */
  async #dismissUnlessHovered(): Promise<void> {
    const isHovered = await this.#isHovered()
    if (this.#isDestroying) return
    // Looks again every half second: a notice due after 5000 ms whose pointer leaves at 7200 goes
    // at about 7500.
    if (isHovered) this.#dismissAfter(HOVER_LOOK_INTERVAL_MS)
    else this.animateOutAndDestroy('auto_dismiss')
  }

  async #isHovered(): Promise<boolean> {
    const cursor = await screens.cursor()
    // A lost pointer counts as being elsewhere, or its old place could hold a notice open without
    // end.
    return !cursor.isLost && contains(this.#window.bounds, cursor)
  }

  #resizeToContentHeight(wanted: number): void {
    // The least height is that of the placement: for a prompt, 40 becomes 80 and 90.2 becomes 91.
    const height = clampDimension(Math.ceil(wanted), OUTER_SIZES[this.placement].height, MAX_RESIZE_HEIGHT_PX)
    // An unchanged height triggers no new layout of the stack.
    if (this.#isDestroying || height === this.outerHeight) return
    this.#window.setBounds({ height })
    log.info('Resized notification window %s to outer height %d', this.#data.id, height)
    this.#callbacks.onLayout()
  }

  #applySwipeOffset(offsetX: number): void {
    if (this.#isDestroying) return
    // Offsets count from the start of the swipe, while the window's own x moves along. From 1040,
    // offsets of 10 and 30 give 1050 and 1070; adding to the current x would give 1080. Leftward
    // offsets count as 0.
    this.#swipeBase ??= this.#window.bounds.x
    this.#window.setBounds({ x: this.#swipeBase + Math.max(0, Math.round(offsetX)) })
  }

  #endSwipe(dismiss: boolean): void {
    const base = this.#swipeBase
    // Cleared in either case, so that the next swipe measures from where the window then stands.
    this.#swipeBase = undefined
    if (dismiss) this.animateOutAndDestroy('swipe')
    else if (base !== undefined && !this.#isDestroying) this.#window.setBounds({ x: base })
  }
}
