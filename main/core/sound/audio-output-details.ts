import * as z from 'zod'
import { AUDIO_OUTPUT_TYPES } from '#native/audio/audio-module.ts'

const AUDIO_OUTPUT_TRANSPORTS = [
  'builtin',
  'bluetooth',
  'bluetooth-le',
  'usb',
  'thunderbolt',
  'firewire',
  'hdmi',
  'displayport',
  'virtual',
  'aggregate',
  'airplay',
  'other',
  'unknown'
] as const
const AUDIO_OUTPUT_MATCHES = ['data-source', 'name-keyword', 'transport', 'default'] as const

const detailsSchema = z.object({
  type: z.enum(AUDIO_OUTPUT_TYPES).catch('unknown'),
  transport: z.enum(AUDIO_OUTPUT_TRANSPORTS).catch('unknown'),
  /** By what the type was recognised. */
  matchedBy: z.enum(AUDIO_OUTPUT_MATCHES).catch('default')
})

/** What is known of the default output. */
export type AudioOutputDetails = z.infer<typeof detailsSchema>

export const UNKNOWN_AUDIO_OUTPUT_DETAILS: AudioOutputDetails = { type: 'unknown', transport: 'unknown', matchedBy: 'default' }

/** Keeps of the native module's answer what this app knows. */
export function normalizeAudioOutputDetails(raw: unknown): AudioOutputDetails {
  return detailsSchema.catch(UNKNOWN_AUDIO_OUTPUT_DETAILS).parse(raw)
}
