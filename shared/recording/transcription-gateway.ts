/** What the user asks of the transcription language. */
export type GatewayLanguagePreference = { mode: 'multilingual' } | { mode: 'single'; code: string }

/** A provider chosen by hand on the developer page; without one the gateway chooses. */
export type TranscriptionPath = 'gateway-deepgram' | 'gateway-elevenlabs'

export interface ProviderPreference {
  provider: string
  model: string
}

export type StreamStatus = 'provider_reconnecting' | 'provider_ready'

/** Who transcribes a stream, as far as the gateway says. */
export interface StreamIdentity {
  provider: string | null
  model: string | null
  adapter_version: string | null
}

/** The gateway's account of the language: what is in force, what was asked for, who decided, and why a wish was not met. */
export interface LanguageProvenance {
  mode: 'single' | 'multilingual' | null
  code: string | null
  codes: string[] | null
  requested_mode: 'single' | 'multilingual' | null
  requested_code: string | null
  requested_codes: string[] | null
  source: 'policy_forced' | 'client_preference' | 'default'
  honored: boolean | null
  unhonored_reason: string | null
}
