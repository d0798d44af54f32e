/** The upstream provider and its model that a stream asks for. */
export interface ProviderPreference {
  provider: string
  model: string
}

/** The ways that a developer can choose by hand. Without one the gateway picks the provider. */
const PATH_SELECTIONS = {
  'gateway-deepgram': { provider: 'deepgram', model: 'nova-3' },
  'gateway-elevenlabs': { provider: 'elevenlabs', model: 'scribe_v2_realtime' }
} satisfies Record<string, ProviderPreference>

export type TranscriptionPath = keyof typeof PATH_SELECTIONS

export function isTranscriptionPath(value: unknown): value is TranscriptionPath {
  return typeof value === 'string' && Object.hasOwn(PATH_SELECTIONS, value)
}

export function transcriptionPathSelection(path: TranscriptionPath): ProviderPreference {
  return PATH_SELECTIONS[path]
}
