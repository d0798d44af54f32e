import type { AppWindow } from '#native/shell/app-window.ts'
import type { MeetingMediaVideoDiagnostics } from '#shared/media/capture-diagnostics.ts'
import type { CaptureStartResult } from '#shared/media/capture.ts'
import type { AccountRecordings } from '../recordings/account-recordings.ts'
import { SerialQueue } from '../serial-queue.ts'
import type { CaptureStore } from '../session/capture-store.ts'
import type { MeetingSound } from './meeting-sound.ts'

export interface ActiveCapture {
  readonly identity: CaptureStartResult
  readonly identityEpoch: number
  readonly account: AccountRecordings
  /** What is filmed now. Empty while the user has yet to choose anew: a new window can have the id of a closed one. */
  sourceId: string
  /** The window whose page records. */
  readonly owner: AppWindow
  readonly store: CaptureStore
  sound?: MeetingSound
  /** What ends its monitors. */
  readonly cleanups: (() => void)[]
  /** While its page is away. The sound goes on. */
  suspended: boolean
  resumeTimer?: NodeJS.Timeout
  videoStartedMonotonicNs?: string
  videoCaptureDiagnostics?: MeetingMediaVideoDiagnostics
  /** In the milliseconds of `performance.now`. */
  lastVideoFrameAt?: number
  videoFramesStalledAt?: number
}

/** There is one capture at most; from the beginning of its stop to the end it is the finalizing one. */
export const captureState: { capture?: ActiveCapture; finalizingCapture?: ActiveCapture; shutdownRequested?: boolean } = {}

export function unfinishedCapture(): ActiveCapture | undefined {
  return captureState.capture ?? captureState.finalizingCapture
}

const activationTail = new SerialQueue()

/** Starts, resumes and stops take their turns here, so none of them ever meets another one half done. */
export function serializeActivation<T>(operation: () => Promise<T> | T): Promise<T> {
  return activationTail.run(operation)
}
