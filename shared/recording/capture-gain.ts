/** How much louder than it comes the sound is recorded, unless somebody has chosen otherwise. */
export const DEFAULT_CAPTURE_GAIN = 2
export const MIN_CAPTURE_GAIN = 0.5
export const MAX_CAPTURE_GAIN = 3

/** The nearest gain that is allowed; null for what is no number. */
export function normalizeCaptureGain(value: number | null | undefined): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(MIN_CAPTURE_GAIN, Math.min(MAX_CAPTURE_GAIN, value)) : null
}
