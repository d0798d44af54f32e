import type { FloatingWindow } from '#native/shell/floating-window.ts'
import type { Point, Rectangle } from '#native/shell/geometry.ts'
import { screens } from '#native/shell/screens.ts'
import { theme } from '#native/shell/theme.ts'
import type { NubEdge, NubSnapshot } from '#shared/windows/recording-nub.ts'
import { settings } from '../../core/storage.ts'
import {
  boundsMatch,
  defaultRecordingNubBounds,
  normalizeRecordingNubBounds,
  recordingNubEdgeForBounds,
  snapRecordingNubBounds
} from './nub-geometry.ts'
import { storedBoundsSchema } from './nub-schemas.ts'

const STORE_KEY = 'recordingNubBounds'
const SNAP_SETTLE_MS = 180
const DOCK_MOTION = { durationMs: 352, frameMs: 16, holdMs: 750 }

/** Where in its window the widget stands at each edge. */
const ANCHORS: Record<NubEdge, Point> = { left: { x: 16, y: 90 }, right: { x: 144, y: 90 }, bottom: { x: 76, y: 164 } }

/** Where the nub was docked last, as far as the displays of today allow. */
export function rememberedNubBounds(): Rectangle {
  const stored = storedBoundsSchema.safeParse(settings().get(STORE_KEY)).data
  if (!stored) return defaultRecordingNubBounds(screens.primary.workArea)
  return snapRecordingNubBounds(normalizeRecordingNubBounds(stored), screens.matching(stored).workArea)
}

/** Keeps the nub's window in one of the three zones of a display, and brings it there after a drag. */
export class NubDocking {
  edge: NubEdge
  readonly #window: FloatingWindow
  readonly #onChange: () => void
  #lastSnappedBounds: Rectangle | undefined
  /** After a drag the nub glides, is held open for a moment, and then waits for the pointer to leave it. */
  #motion: 'gliding' | 'holding' | 'waiting' | undefined
  #motionTimer: NodeJS.Timeout | undefined
  #snapTimer: NodeJS.Timeout | undefined

  /** The callback hears when the page has to draw something else. */
  constructor(window: FloatingWindow, onChange: () => void) {
    this.#window = window
    this.#onChange = onChange
    this.#lastSnappedBounds = window.bounds
    this.edge = recordingNubEdgeForBounds(window.bounds, screens.matching(window.bounds).workArea)
  }

  get isSettling(): boolean {
    return this.#motion !== undefined
  }

  get snapshot(): Pick<NubSnapshot, 'edge' | 'settling' | 'dockExpanded'> {
    return { edge: this.edge, ...(this.#motion && { settling: true, dockExpanded: this.#motion !== 'waiting' }) }
  }

  /** The zones may lie elsewhere now, or be gone with their display. A run of changes moves the nub once. */
  followDisplays(): void {
    this.#lastSnappedBounds = undefined
    clearTimeout(this.#snapTimer)
    this.#snapTimer = setTimeout(() => this.snapNubToEdge(), SNAP_SETTLE_MS)
  }

  snapNubToEdge(animate = false): void {
    const { bounds } = this.#window
    if (this.#lastSnappedBounds && boundsMatch(bounds, this.#lastSnappedBounds)) return
    this.stop()
    const { workArea } = screens.matching(bounds)
    const snapped = (this.#lastSnappedBounds = snapRecordingNubBounds(bounds, workArea))
    const before = this.edge
    this.edge = recordingNubEdgeForBounds(snapped, workArea)
    settings().set(STORE_KEY, snapped)
    if (animate) {
      // The page draws the widget at its new side at once, so the window starts where that leaves it under the pointer.
      const [from, to] = [ANCHORS[before], ANCHORS[this.edge]]
      return this.#glide({ x: bounds.x + from.x - to.x, y: bounds.y + from.y - to.y }, snapped)
    }
    this.#window.setBounds(snapped)
    if (this.edge !== before) this.#onChange()
  }

  notePointerAway(): void {
    if (this.#motion === 'waiting') this.cancelDockMotion()
  }

  /** A nub that is hidden on its way has arrived when it is shown again. */
  finishDockMotion(): void {
    if (this.#motion === 'gliding' && this.#lastSnappedBounds) this.#window.setBounds(this.#lastSnappedBounds)
    this.cancelDockMotion()
  }

  cancelDockMotion(): void {
    clearTimeout(this.#motionTimer)
    if (this.#motion) this.#enter(undefined)
  }

  /** Nothing moves the window from now on, until the next snap. */
  stop(): void {
    clearTimeout(this.#snapTimer)
    this.cancelDockMotion()
  }

  #glide(start: Point, end: Point): void {
    const startedAt = Date.now()
    const frame = (): void => {
      const progress = theme.prefersReducedMotion ? 1 : Math.min(1, (Date.now() - startedAt) / DOCK_MOTION.durationMs)
      const eased = 1 - (1 - progress) ** 3
      this.#window.setBounds({ x: Math.round(start.x + (end.x - start.x) * eased), y: Math.round(start.y + (end.y - start.y) * eased) })
      if (progress === 1) this.#motion = 'holding'
      this.#motionTimer =
        progress < 1 ? setTimeout(frame, DOCK_MOTION.frameMs) : setTimeout(() => this.#enter('waiting'), DOCK_MOTION.holdMs)
    }
    this.#enter('gliding')
    frame()
  }

  #enter(motion: 'gliding' | 'waiting' | undefined): void {
    this.#motion = motion
    this.#onChange()
  }
}
