/** The upstream provider and its model that a stream asks for. */
export interface ProviderPreference {
  provider: string
  model: string
}

export const GATEWAY_DEEPGRAM_PATH = 'gateway-deepgram'
export const GATEWAY_ELEVENLABS_PATH = 'gateway-elevenlabs'

/** The ways that a developer can choose by hand. Without one the gateway picks the provider. */
const PATH_SELECTIONS = {
  [GATEWAY_DEEPGRAM_PATH]: { provider: 'deepgram', model: 'nova-3' },
  [GATEWAY_ELEVENLABS_PATH]: { provider: 'elevenlabs', model: 'scribe_v2_realtime' }
} satisfies Record<string, ProviderPreference>

export type TranscriptionPath = keyof typeof PATH_SELECTIONS

/** The path that a value names; null when it names none. */
export function normalizeTranscriptionPath(value: unknown): TranscriptionPath | null {
  return typeof value === 'string' && Object.hasOwn(PATH_SELECTIONS, value) ? (value as TranscriptionPath) : null
}

export function transcriptionPathSelection(path: TranscriptionPath): ProviderPreference {
  return PATH_SELECTIONS[path]
}
