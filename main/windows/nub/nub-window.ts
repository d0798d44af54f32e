import { EventEmitter } from 'node:events'
import type { FloatingWindow } from '#native/shell/floating-window.ts'
import { contains, type Cursor, type Point, type Rectangle } from '#native/shell/geometry.ts'
import { screens } from '#native/shell/screens.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { createAuxiliaryWindow, keepAppInDock, loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { AuxiliaryWindowListeners } from '../auxiliary/auxiliary-window-listeners.ts'
import { NubDocking, rememberedNubBounds } from './nub-docking.ts'
import { boundsMatch, cursorInTranscriptPreview, isCursorInRecordingNubRects, recordingNubTranscriptBounds } from './nub-geometry.ts'
import { recordingNubInteractiveRectsSchema } from './nub-schemas.ts'

const DRAG_FRAME_MS = 8
const DRAG_MAX_MS = 30_000
const INPUT_ROUTING_FRAME_MS = 50
/** For a pointer that rests away from the nub, as it does for most of the day: no hand gets it there sooner. */
const RESTING_ROUTING_FRAME_MS = 250

interface NubWindowEvents {
  /** Its edge has changed, or how far it has come with docking. */
  docking: []
  'drag-start': []
  'drag-end': []
  /** Where the pointer is; told all the time while the nub shows. */
  pointer: [over: { widget: boolean; preview: boolean }]
}

interface Drag {
  /** From the window's corner to the pointer. */
  grabOffset?: Point
  timers: NodeJS.Timeout[]
}

/** The nub's window and the pointer: it tells the page when the pointer is near, and follows it in a drag. The displays have to be known. */
export class NubWindow extends EventEmitter<NubWindowEvents> {
  readonly window: FloatingWindow = createAuxiliaryWindow('recording-nub', rememberedNubBounds())
  readonly docking = new NubDocking(this.window, () => this.emit('docking'))
  readonly loaded = loadAuxiliaryWindow(this.window, 'recording-nub').then(keepAppInDock)
  readonly #previewBounds: () => Rectangle | undefined
  #interactiveRects: Rectangle[] = []
  #pointerInside = false
  #routingTimer: NodeJS.Timeout | undefined
  #drag: Drag | undefined

  /** While the transcript's window is open, the pointer counts as near there too. */
  constructor(previewBounds: () => Rectangle | undefined) {
    super()
    this.#previewBounds = previewBounds
    const listeners = new AuxiliaryWindowListeners(() => this.window)
      .onPayload(IPC_CHANNELS.RECORDING_NUB_REPORT_INTERACTIVE_RECTS, recordingNubInteractiveRectsSchema, (rects) =>
        this.#handleInteractiveRects(rects)
      )
      .on(IPC_CHANNELS.RECORDING_NUB_DRAG_START, () => this.#handleDragStart())
      .on(IPC_CHANNELS.RECORDING_NUB_DRAG_END, () => this.#handleDragEnd())
    // A drag ends with a snap anyway.
    const followDisplays = (): void => {
      if (!this.#drag) this.docking.followDisplays()
    }
    screens.on('changed', followDisplays)
    this.window.once('closed', () => {
      listeners.teardown()
      screens.off('changed', followDisplays)
      this.#stopDrag()
      this.docking.stop()
      this.#stopInputRouting()
    })
  }

  get isDragging(): boolean {
    return this.#drag !== undefined
  }

  show(): void {
    this.window.showInactive()
    this.window.moveToTop()
    if (!this.#routingTimer) this.#startInputRouting()
  }

  hide(): void {
    this.window.hide()
    this.docking.finishDockMotion()
    this.#stopInputRouting()
  }

  /** Docks the nub where it is, whether the user has let go or not. */
  endDrag(): void {
    if (!this.#drag) return
    this.#stopDrag()
    this.docking.snapNubToEdge(true)
    this.emit('drag-end')
  }

  /** The place for a window beside the widget; none while the nub is out of sight or in the user's hand. */
  sideBounds(preferredHeight: number): Rectangle | undefined {
    const { bounds: nub, isVisible } = this.window
    if (!isVisible || this.#drag) return undefined
    return recordingNubTranscriptBounds({ nub, area: screens.matching(nub).workArea, edge: this.docking.edge, preferredHeight })
  }

  #handleDragStart(): void {
    this.#stopDrag()
    this.docking.stop()
    const drag: Drag = { timers: [] }
    const frame = (): void => this.#withCursor((cursor) => this.#drag === drag && this.#applyDragFrame(drag, cursor))
    drag.timers.push(
      setInterval(frame, DRAG_FRAME_MS),
      setTimeout(() => this.endDrag(), DRAG_MAX_MS)
    )
    this.#drag = drag
    this.#setPointerPresence(true)
    this.emit('drag-start')
    frame()
  }

  #applyDragFrame(drag: Drag, cursor: Point): void {
    const { x, y } = this.window.bounds
    drag.grabOffset ??= { x: cursor.x - x, y: cursor.y - y }
    this.window.setBounds({ x: cursor.x - drag.grabOffset.x, y: cursor.y - drag.grabOffset.y })
  }

  /** A quick throw ends between two frames. */
  #handleDragEnd(): void {
    const drag = this.#drag
    this.#withCursor((cursor) => {
      if (!drag || this.#drag !== drag) return
      this.#applyDragFrame(drag, cursor)
      this.endDrag()
    })
  }

  #stopDrag(): void {
    for (const timer of this.#drag?.timers ?? []) clearTimeout(timer)
    this.#drag = undefined
  }

  #handleInteractiveRects(rects: Rectangle[]): void {
    this.#interactiveRects = rects
    this.#withCursor((cursor) => this.#updateInputRouting(cursor))
  }

  #startInputRouting(last?: Cursor, afterMs = 0): void {
    const frame = (cursor: Cursor | undefined): void => {
      if (this.#routingTimer !== timer) return
      const isResting = cursor && last && boundsMatch(cursor, last) && (cursor.isLost || !contains(this.window.bounds, cursor))
      this.#startInputRouting(cursor, isResting ? RESTING_ROUTING_FRAME_MS : INPUT_ROUTING_FRAME_MS)
      if (cursor) this.#updateInputRouting(cursor)
    }
    // What kept the desktop from answering may pass.
    const look = (): void => void screens.cursor().then(frame, () => frame(last))
    const timer = (this.#routingTimer = setTimeout(look, afterMs).unref())
  }

  /** Clicks need no routing: the window is cut to what its page draws. But the widget opens as the pointer comes near, which its page cannot see. */
  #updateInputRouting(cursor: Cursor): void {
    if (this.#drag || !this.#routingTimer) return
    const nub = this.window.bounds
    const preview = this.#previewBounds()
    const over = {
      widget: !cursor.isLost && isCursorInRecordingNubRects(cursor, nub, this.#interactiveRects),
      preview: !cursor.isLost && preview !== undefined && cursorInTranscriptPreview({ cursor, nub, preview, edge: this.docking.edge })
    }
    if (!over.widget) this.docking.notePointerAway()
    this.emit('pointer', over)
    this.#setPointerPresence((over.widget || over.preview) && !this.docking.isSettling)
  }

  #stopInputRouting(): void {
    clearTimeout(this.#routingTimer)
    this.#routingTimer = undefined
    this.#setPointerPresence(false)
  }

  #setPointerPresence(isInside: boolean): void {
    if (isInside !== this.#pointerInside) sendToPage(this.window, IPC_CHANNELS.RECORDING_NUB_POINTER_PRESENCE, isInside)
    this.#pointerInside = isInside
  }

  /** Without a desktop there is no pointer, and soon no window either: nothing to log many times a second. */
  #withCursor(use: (cursor: Cursor) => unknown): void {
    void screens.cursor().then(use, () => {})
  }
}
