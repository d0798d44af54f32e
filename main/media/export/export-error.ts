/**
 * Gives export failures one common opening and keeps two reasons as shared constants.
 */
export const NO_ROOM = 'there is not enough free space on the disk'
export const FOLDER_UNUSABLE = "the recording's folder could not be used"

export function exportError(reason: string, options?: ErrorOptions): Error {
  return new Error(`Cannot export playback: ${reason}`, options)
}
