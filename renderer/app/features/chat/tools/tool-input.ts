import { isRecord } from '../../../base/storage/json.ts'

// A model writes a tool's input, and it is incomplete while it streams: any field may be missing or of another type.

export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/** The first of the fields that holds a text with more than blanks, trimmed. */
export function readGenUIString(value: unknown, ...names: string[]): string | undefined {
  return valuesOf(value, names)
    .find((field): field is string => typeof field === 'string' && field.trim() !== '')
    ?.trim()
}

export function readGenUIBoolean(value: unknown, ...names: string[]): boolean | undefined {
  return valuesOf(value, names).find((field) => typeof field === 'boolean')
}

export function readGenUIList(value: unknown, ...names: string[]): unknown[] {
  return valuesOf(value, names).find((field) => Array.isArray(field)) ?? []
}

export function readGenUIStringList(value: unknown, ...names: string[]): string[] {
  return readGenUIList(value, ...names).filter((entry) => typeof entry === 'string')
}

function valuesOf(value: unknown, names: string[]): unknown[] {
  return names.map((name) => fieldsOf(value)[name])
}
