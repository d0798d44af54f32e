/*
 * Keeps the chosen transcription path and takes over a choice stored in the older form. Loading
 * the module reads the path, and if that gives none, the old provider and model are matched
 * against the known paths.
 */
import {
  GATEWAY_DEEPGRAM_PATH,
  GATEWAY_ELEVENLABS_PATH,
  normalizeTranscriptionPath,
  transcriptionPathSelection,
  type TranscriptionPath
} from '#packages/transcription-protocol/index.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { readStoredJson, removeStoredText, storeText } from '../../../base/storage/page-storage.ts'
import { createStoredPreference } from './stored-preference.ts'

const STORAGE_KEY = 'internal-diagnostics.transcription-path'
/** Earlier versions stored the provider and its model. */
const LEGACY_STORAGE_KEY = 'internal-diagnostics.transcription-provider-preference'

/**
 * Calls readPath at once, so both storage keys have to be declared above this line.
 */
const path = createStoredPreference(STORAGE_KEY, readPath)

/** Which provider the gateway is asked for; null leaves the choice to it. */
export const { get: getTranscriptionPath, use: useTranscriptionPath, subscribe: subscribeTranscriptionPath } = path

export function setTranscriptionPath(value: TranscriptionPath | null): void {
  // Done for null too, or a cleared choice would be adopted again at the next load.
  removeStoredText(localStorage, LEGACY_STORAGE_KEY)
  path.set(value)
}

function readPath(stored: string | undefined): TranscriptionPath | null {
  return normalizeTranscriptionPath(stored) ?? adoptLegacyPreference()
}

function adoptLegacyPreference(): TranscriptionPath | null {
  const adopted = pathForLegacyPreference(readStoredJson(localStorage, LEGACY_STORAGE_KEY))
  // Stored under the new key, so the next load finds it without the old one.
  if (adopted) storeText(localStorage, STORAGE_KEY, adopted)
  return adopted
}

function pathForLegacyPreference(legacy: unknown): TranscriptionPath | null {
  if (!isRecord(legacy)) return null
  // Both must match: 'deepgram' with 'nova-3' gives the gateway's Deepgram path, while
  // 'elevenlabs' with 'scribe_v2' gives null.
  const fits = (candidate: TranscriptionPath) => {
    const { provider, model } = transcriptionPathSelection(candidate)
    return legacy.provider === provider && legacy.model === model
  }
  return ([GATEWAY_DEEPGRAM_PATH, GATEWAY_ELEVENLABS_PATH] as const).find(fits) ?? null
}
