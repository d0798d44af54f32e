import type { Rectangle } from '#native/shell/geometry.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { NubTranscriptState } from '#shared/windows/live-transcript.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { logger } from '../../core/log/logger.ts'
import { SideWindow } from './side-window.ts'

const log = logger.child({ service: 'RecordingNub' })

const TRANSCRIPT_CLOSE_GRACE_MS = 250
const TRANSCRIPT_PREVIEW_HEIGHT = 317
const VIDEO_TRANSCRIPT_PREVIEW_HEIGHT = 496

interface TranscriptPreviewHost {
  state(): NubTranscriptState | null
  bounds(preferredHeight: number): Rectangle | undefined
}

/** The live transcript beside the nub. It stays while the pointer is on its trigger, in it, or on the way between the two. */
export class TranscriptPreview {
  readonly side = new SideWindow('live-transcript', {
    bounds: () => {
      const state = this.#isRequested && this.#host.state()
      return state ? this.#host.bounds(state.video ? VIDEO_TRANSCRIPT_PREVIEW_HEIGHT : TRANSCRIPT_PREVIEW_HEIGHT) : undefined
    },
    onShown: () => this.broadcastTranscriptState(),
    onFailure: (error) => {
      this.hideTranscriptWindow()
      log.warn('Transcript preview failed to load', error)
    }
  })
  readonly #host: TranscriptPreviewHost
  #isRequested = false
  #isTriggerHovered = false
  #closeTimer: NodeJS.Timeout | undefined

  constructor(host: TranscriptPreviewHost) {
    this.#host = host
  }

  /** Where the window is, while it is wanted. */
  get bounds(): Rectangle | undefined {
    return this.#isRequested ? this.side.window?.bounds : undefined
  }

  setTriggerHovered(isHovered: boolean): void {
    this.#isTriggerHovered = isHovered
    if (!isHovered) return this.#scheduleTranscriptClose()
    this.#isRequested = true
    this.#cancelTranscriptClose()
    this.side.show()
  }

  notePointer(over: { widget: boolean; preview: boolean }): void {
    if ((this.#isTriggerHovered && over.widget) || over.preview) this.#cancelTranscriptClose()
    else this.#scheduleTranscriptClose()
  }

  /** The state can hold a picture and changes with every word, so a hidden window gets it only when it is shown again. */
  broadcastTranscriptState(): void {
    if (this.side.isVisible) sendToPage(this.side.window, IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_STATE, this.#host.state())
  }

  hideTranscriptWindow(): void {
    this.#cancelTranscriptClose()
    this.#isRequested = this.#isTriggerHovered = false
    this.side.hide()
  }

  /** Nothing of the last recording may flash up when the window is shown for the next. */
  clear(): void {
    this.hideTranscriptWindow()
    sendToPage(this.side.window, IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_STATE, null)
  }

  destroy(): void {
    this.hideTranscriptWindow()
    this.side.destroy()
  }

  #scheduleTranscriptClose(): void {
    if (this.#isRequested) this.#closeTimer ??= setTimeout(() => this.hideTranscriptWindow(), TRANSCRIPT_CLOSE_GRACE_MS)
  }

  #cancelTranscriptClose(): void {
    clearTimeout(this.#closeTimer)
    this.#closeTimer = undefined
  }
}
