/*
 * Keeps at most three notice windows open and lets further notices wait in a queue sorted by rank.
 * A window reports back through callbacks: an action is resolved and executed, a new layout
 * rearranges the stacks, and a dismissal frees a place that the next notice in the queue takes.
 * When the displays change, the windows are assigned and stacked anew.
 */
import { screens } from '#native/shell/screens.ts'
import type { NotificationAction, NotificationRecord, NotificationWindowData } from '#shared/windows/notification-record.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { NotificationWindow } from './notification-window.ts'
import { closesNotice, resolveAction } from './resolve-action.ts'
import { SpareWindow } from './spare-window.ts'

const log = logger.child({ service: 'NotificationWindowManager' })

/**
 * Counted over all displays and both placements together.
 */
const MAX_VISIBLE = 3
const STACK_GAP = 8

interface Notice {
  record: NotificationRecord
  data: NotificationWindowData
}

type ExecuteAction = (record: NotificationRecord, action: NotificationAction) => void

/** Decides which notices have a window and where it stands; the others wait their turn. */
export class NotificationWindowManager {
  readonly spare = new SpareWindow()
  readonly #executeAction: ExecuteAction
  readonly #isRecording: () => boolean
  /** In the order of their opening. One that slides out still counts. */
  readonly #active = new Map<NotificationWindow, NotificationRecord>()
  #queue: Notice[] = []

  constructor(executeAction: ExecuteAction, isRecording: () => boolean) {
    this.#executeAction = executeAction
    this.#isRecording = isRecording
    // The same function is needed to unsubscribe in `cleanup`, which is why it is a field.
    screens.on('changed', this.#followDisplays)
  }

  showCustomNotification(record: NotificationRecord): void {
    const notice = { record, data: toWindowData(record, this.#isRecording()) }
    if (this.#active.size < MAX_VISIBLE) return this.#createAndShow(notice)
    // A lower rank comes out first, and equal ranks keep the order of their arrival as the sort is
    // stable: with 1 and 2 waiting, another 1 goes between them.
    this.#queue = [...this.#queue, notice].sort((a, b) => queueRankOf(a.record) - queueRankOf(b.record))
    log.info('Notification queued (max visible reached): %s', record.id)
  }

  /** Takes these notices off the screen and out of the queue. */
  dismiss(matches: (record: NotificationRecord) => boolean): void {
    // The queue is filtered first, or a place that becomes free below could go to a notice that is
    // to vanish as well.
    this.#queue = this.#queue.filter(({ record }) => !matches(record))
    // The loop runs over a copy, because a window that is already gone reports its dismissal at
    // once, and `#forget` then changes the map.
    for (const [window, record] of [...this.#active]) if (matches(record)) window.animateOutAndDestroy('entity_dismissed')
  }

  broadcastRecordingState(isRecording: boolean): void {
    for (const window of this.#active.keys()) window.sendRecordingState(isRecording)
  }

  cleanup(): void {
    screens.off('changed', this.#followDisplays)
    // Emptied before the windows go, so that no waiting notice can take a free place.
    this.#queue = []
    for (const window of this.#active.keys()) window.destroy()
    this.#active.clear()
    this.spare.discard()
  }

  #createAndShow({ record, data }: Notice): void {
    const window: NotificationWindow = new NotificationWindow(data, this.spare.take(), {
      onAction: (actionId) => {
        const action = resolveAction(record, actionId)
        if (action) this.#executeAction(record, action)
        // An id that resolves to no action closes the notice too.
        return { shouldDismiss: !action || closesNotice(action) }
      },
      onLayout: () => this.#repositionAll(),
      onDismissed: () => this.#forget(window)
    })
    // Entered before `show` gets as far as `onLayout`, because `#repositionAll` places just what
    // is in the map. It also takes up the place at once for notices that arrive together.
    this.#active.set(window, record)
    window.show().catch((error: unknown) => {
      // A notice that is leaving anyway may make `show` fail; its end is dealt with elsewhere.
      if (window.destroying) return
      log.error('Failed to show notification window: %s', error)
      window.destroy()
      this.#forget(window)
    })
  }

  #forget(window: NotificationWindow): void {
    // A second report about the same window ends here, so one free place opens one notice.
    if (!this.#active.delete(window)) return
    this.#repositionAll()
    this.#showNextFromQueue()
  }

  #showNextFromQueue(): void {
    const next = this.#queue.shift()
    if (next) this.#createAndShow(next)
  }

  readonly #followDisplays = (): void => {
    const moved = screens.cursor().then((cursor) => {
      // Every window gets its display before the layout, since the stacks are formed by display.
      for (const window of this.#active.keys()) window.resolveDisplay(cursor)
      this.#repositionAll()
    })
    detach(moved, 'move the notifications')
  }

  /**
   * Each placement on each display has its own stack. Three prompts of height 80 get the offsets
   * 0, 88 and 176. A window that slides out is skipped, so those below it can move up.
   */
  #repositionAll(): void {
    const offsets = new Map<string, number>()
    for (const window of this.#active.keys()) {
      if (window.destroying) continue
      const stackKey = `${window.placement}:${window.displayId}`
      const offset = offsets.get(stackKey) ?? 0
      window.updatePosition(offset)
      offsets.set(stackKey, offset + window.outerHeight + STACK_GAP)
    }
  }
}

function queueRankOf({ queueRank, priority }: NotificationRecord): number {
  return queueRank ?? priority
}

function toWindowData(record: NotificationRecord, isRecording: boolean): NotificationWindowData {
  const { id, category, title, body, subtitle, autoDismissMs, actions, defaultAction } = record
  const metadata = extractMetadata(record, isRecording)
  return { id, category, title, body, subtitle, autoDismissMs, actions, defaultAction, metadata }
}

function extractMetadata({ actions, category }: NotificationRecord, isRecording: boolean): NotificationWindowData['metadata'] {
  // A copy, so that the mark set below does not end up in the record's own action. No actions and
  // no recording leave it empty, which becomes undefined.
  const metadata = { ...actions[0]?.params }
  if (isRecording && (category === 'meeting' || category === 'recording')) metadata.isRecording = 'true'
  return Object.keys(metadata).length > 0 ? metadata : undefined
}
