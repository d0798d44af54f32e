/*
 * Builds the part of the ready frame that tells a client which language is used and whether its
 * wish was met.
 */
import type { ReadyFrame, StartFrame } from '#packages/transcription-protocol/index.ts'

/** The recogniser understands English only, whatever the client asks for. */
export function languageInForce({ language_mode: mode, language_code: code }: StartFrame): ReadyFrame['language'] {
  // Null means that no mode was asked for. With a mode, en-GB is honored, while de-DE or a missing
  // code is not.
  const isHonored = mode === undefined ? null : code?.split('-')[0] === 'en'
  return {
    mode: 'single',
    code: 'en-US',
    codes: null,
    requested_mode: mode ?? null,
    requested_code: code ?? null,
    requested_codes: null,
    source: isHonored ? 'client_preference' : 'default',
    honored: isHonored,
    unhonored_reason: isHonored === false ? 'only_english_is_understood' : null
  }
}
