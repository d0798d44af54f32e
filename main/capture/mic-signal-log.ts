import type { CaptureSelection } from '#shared/recording/capture-mode.ts'
import type { MicSignalSummary } from './mic-signal-window.ts'
import { logStructured } from './structured-log.ts'

/** Logs how the microphone sounded, once in a while and at the end of capture. */
export function logMicSignal(
  event: 'mic-signal' | 'mic-signal-final',
  summary: MicSignalSummary,
  context: CaptureSelection & { captureGain: number }
): void {
  const { mode, topology, captureGain } = context
  logStructured('MicSignal', 'mic_signal', event, { ...summary, mode, topology, captureGain })
}
