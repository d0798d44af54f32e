import { normalizeCaptureGain } from '#shared/recording/capture-gain.ts'
import { createStoredPreference } from './stored-preference.ts'

const gain = createStoredPreference('internal-diagnostics.capture-gain', (stored) => (stored ? normalizeCaptureGain(Number(stored)) : null))

/** How much louder the sound is to be recorded; null leaves it to the main process. */
export const { get: getCaptureGain, use: useCaptureGain, subscribe: subscribeCaptureGain } = gain

export function setCaptureGain(value: number | null): void {
  gain.set(normalizeCaptureGain(value))
}
