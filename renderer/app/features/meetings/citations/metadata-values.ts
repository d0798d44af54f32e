import { isRecord } from '../../../base/storage/json.ts'

// What stands behind a citation is written by a language model, so none of its values is taken on trust.

const CITATION_TYPES = ['pre_meeting_prep', 'meeting_chat', 'email_chat', 'web_chat'] as const

export function getString(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

/** A text that says something. */
export function asString(value: unknown): string | undefined {
  return getString(value) || undefined
}

export function getNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** What kind of source a preparation cites. */
export function getCitationType(metadata: unknown): (typeof CITATION_TYPES)[number] | undefined {
  return isRecord(metadata) ? CITATION_TYPES.find((type) => type === metadata.type) : undefined
}
