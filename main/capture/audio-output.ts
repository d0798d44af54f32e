import * as z from 'zod'
import { AUDIO_OUTPUT_TYPES, type AudioOutputType } from '#native/audio/audio-module.ts'
import { hostPlatform } from '#native/host/host-platform.ts'
import { logger } from '../core/log/logger.ts'
import { isAudioHelperInstalled, queryAudioHelper } from '../core/sound/audio-helper.ts'
import { getAudioOutputDetails, getAudioOutputType, getDefaultInputDeviceId, getDefaultOutputDeviceId } from '../core/sound/audio-module.ts'
import { UNKNOWN_AUDIO_OUTPUT_DETAILS, type AudioOutputDetails } from '../core/sound/audio-output-details.ts'
import { wasapiFollowArgs } from './followed-app.ts'

/** Why the echo canceller lets everything through: one device, such as a headset, is microphone and output. */
export type EchoCancellationBypassReason = 'none' | 'same-device'

const log = logger.child({ service: 'AudioOutput' })
const queryAnswerSchema = z.object({ outputType: z.enum(AUDIO_OUTPUT_TYPES).catch('unknown') })

/** Windows tells the output only when it is asked, so its last answer is kept. */
let windowsOutputType: AudioOutputType = 'unknown'

export function resolveOutputType(): AudioOutputType {
  return hostPlatform() === 'darwin' ? getAudioOutputType() : windowsOutputType
}

/** Asks the system anew what the sound comes out of. */
export async function refreshOutputType(): Promise<AudioOutputType> {
  if (hostPlatform() === 'win32') windowsOutputType = await queryWindowsOutputType()
  return resolveOutputType()
}

export function resolveOutputDetails(): AudioOutputDetails {
  return hostPlatform() === 'darwin' ? getAudioOutputDetails() : { ...UNKNOWN_AUDIO_OUTPUT_DETAILS, type: windowsOutputType }
}

export function isHeadphonesConnected(): boolean {
  return ['headphones', 'bluetooth'].includes(resolveOutputType())
}

/** Sound that goes over the network comes out too late for the echo canceller. */
export function echoCancellerSupportsOutput(): boolean {
  return resolveOutputDetails().transport !== 'airplay'
}

export function echoCancellationBypassReason(isSameDeviceBypassed: boolean): EchoCancellationBypassReason {
  if (!isSameDeviceBypassed || hostPlatform() !== 'darwin') return 'none'
  const input = getDefaultInputDeviceId()
  return input !== 0 && input === getDefaultOutputDeviceId() ? 'same-device' : 'none'
}

async function queryWindowsOutputType(): Promise<AudioOutputType> {
  if (!isAudioHelperInstalled()) return 'unknown'
  try {
    return queryAnswerSchema.parse(await queryAudioHelper('--query-output', ...wasapiFollowArgs())).outputType
  } catch (error) {
    log.warn('Windows output-type query failed: %s', error)
    return 'unknown'
  }
}
