/** The upstream provider and its model that a stream asks for. */
export interface ProviderPreference {
  provider: string
  model: string
}

/** The ways that a developer can choose by hand. Without one the gateway picks the provider. */
const PROVIDER_PREFERENCES = {
  'gateway-deepgram': { provider: 'deepgram', model: 'nova-3' },
  'gateway-elevenlabs': { provider: 'elevenlabs', model: 'scribe_v2_realtime' }
} satisfies Record<string, ProviderPreference>

export type TranscriptionPath = keyof typeof PROVIDER_PREFERENCES

export function isTranscriptionPath(value: unknown): value is TranscriptionPath {
  return typeof value === 'string' && Object.hasOwn(PROVIDER_PREFERENCES, value)
}

export function providerPreferenceOf(path: TranscriptionPath): ProviderPreference {
  return PROVIDER_PREFERENCES[path]
}
