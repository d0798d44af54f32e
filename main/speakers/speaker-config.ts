import * as z from 'zod'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import type { SpeakerIdentificationConfig } from '#shared/speakers/speaker-identification.ts'
import { speakerIdentification } from './speaker-identification.ts'

const configSchema = z.object({
  enabled: z.boolean(),
  zoom: z.boolean(),
  teams: z.boolean(),
  meet: z.boolean(),
  meetAx: z.boolean(),
  selfDisplayName: z.string().nullish(),
  meetAxConfig: z.unknown().optional()
})

/** Takes the flags that the main window's page pushes. */
export function handleSetSpeakerIdentificationConfig(raw: unknown, service = speakerIdentification): IpcResult {
  const config = parseSpeakerIdentificationConfig(raw)
  if (!config) {
    return {
      success: false,
      error: 'Expected { enabled, zoom, teams, meet, meetAx } booleans, an optional selfDisplayName and meetAxConfig'
    }
  }
  service.setConfig(config)
  return { success: true }
}

function parseSpeakerIdentificationConfig(raw: unknown): SpeakerIdentificationConfig | undefined {
  const { data } = configSchema.safeParse(raw)
  return data && { ...data, selfDisplayName: data.selfDisplayName ?? undefined }
}
