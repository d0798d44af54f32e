/*
 * Checks values whose type is unknown at run time and narrows them for the compiler. The checks
 * for video bytes and for an optional format let undefined through, so such a field may be absent,
 * but null fails them.
 */
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'

const MAX_ID_LENGTH = 256

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  // The typeof of null and of an array is "object" too, so both are ruled out separately.
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A whole number from 0 on that a double holds exactly. */
export function isCount(value: unknown): value is number {
  // 0 passes, while -1, 1.5, NaN and 2 ** 53 fail.
  return Number.isSafeInteger(value) && (value as number) >= 0
}

export function validVideoBytes(value: unknown): value is number | undefined {
  return value === undefined || isCount(value)
}

export function isRecordingFormat(value: unknown): value is RecordingFormat {
  return value === 'webm' || value === 'mp4'
}

export function validFormat(value: unknown): value is RecordingFormat | undefined {
  return value === undefined || isRecordingFormat(value)
}

export function recordingFormat({ format }: { format?: RecordingFormat }): RecordingFormat {
  // Only a missing format falls back; a given one is not checked here.
  return format ?? 'webm'
}

/** A text that is neither empty nor too long, without control characters. */
export function validIdentifier(value: unknown, maxLength = MAX_ID_LENGTH): value is string {
  // oxlint-disable-next-line no-control-regex
  return typeof value === 'string' && value.length > 0 && value.length <= maxLength && !/[\u0000-\u001f\u007f]/.test(value)
}

export function isValidMeetingId(value: unknown): value is string {
  return validIdentifier(value)
}
