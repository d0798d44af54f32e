/** What the user asks of the transcription language. */
export type GatewayLanguagePreference = { mode: 'multilingual' } | { mode: 'single'; code: string }

export const LANGUAGE_MODES = ['single', 'multilingual'] as const

const MAX_LANGUAGE_CODE_LENGTH = 16
/** A language and up to two subtags, such as a script and a region: "en", "pt-BR", "zh-Hant-TW". */
const LANGUAGE_CODE_PATTERN = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8}){0,2}$/

export function isLanguageCode(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_LANGUAGE_CODE_LENGTH && LANGUAGE_CODE_PATTERN.test(value)
}

/** The preference in what a page sent, without anything else that came along; undefined when it is none. */
export function normalizeLanguagePreference(value: unknown): GatewayLanguagePreference | undefined {
  if (typeof value !== 'object' || value === null || !('mode' in value)) return undefined
  if (value.mode === 'multilingual') return 'code' in value ? undefined : { mode: 'multilingual' }
  if (value.mode === 'single' && 'code' in value && isLanguageCode(value.code)) return { mode: 'single', code: value.code }
  return undefined
}
