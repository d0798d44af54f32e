export function exportError(reason: string, options?: ErrorOptions): Error {
  return new Error(`Cannot export playback: ${reason}`, options)
}
