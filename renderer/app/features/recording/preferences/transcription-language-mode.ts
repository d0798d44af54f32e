import type { GatewayLanguagePreference } from '#packages/transcription-protocol/index.ts'
import { createStoredPreference } from './stored-preference.ts'

export type TranscriptionLanguageMode = GatewayLanguagePreference['mode']

const ENGLISH_LANGUAGE_CODE = 'en'

/** Whether meetings are held in English or in any language; null leaves it to the gateway. */
export const {
  get: getTranscriptionLanguageMode,
  use: useTranscriptionLanguageMode,
  set: setTranscriptionLanguageMode
} = createStoredPreference('internal-diagnostics.transcription-language-mode', normalizeTranscriptionLanguageMode)

export function normalizeTranscriptionLanguageMode(value: unknown): TranscriptionLanguageMode | null {
  return value === 'single' || value === 'multilingual' ? value : null
}

/** The chosen mode, as the gateway takes it. */
export function getLanguagePreference(): GatewayLanguagePreference | null {
  return languagePreferenceForMode(getTranscriptionLanguageMode())
}

export function languagePreferenceForMode(mode: TranscriptionLanguageMode | null): GatewayLanguagePreference | null {
  if (mode === null) return null
  return mode === 'single' ? { mode, code: ENGLISH_LANGUAGE_CODE } : { mode }
}
