import type { AudioDevice, AudioRouteSnapshot } from '#native/audio/audio-module.ts'
import type { AudioDeviceDiagnostics } from '#shared/recording/recording-diagnostics.ts'

/** A sound device in the diagnostics that the page shows. */
export function deviceDiagnostics(device: AudioDevice | undefined): AudioDeviceDiagnostics | null {
  if (!device) return null
  const { deviceId, nominalSampleRate, alive = null, runningSomewhere = null } = device
  return { deviceId, transport: transportText(device), sampleRateHz: nominalSampleRate, alive, running: runningSomewhere }
}

/** The default devices in a few characters, for log lines: "out=#73/bltn@48000/running in=none". */
export function describeAudioRoute(route: AudioRouteSnapshot | undefined): string {
  return route ? `out=${describeDevice(route.output)} in=${describeDevice(route.input)}` : 'unavailable'
}

function describeDevice(device: AudioDevice | undefined): string {
  if (!device) return 'none'
  const { deviceId, nominalSampleRate, alive, runningSomewhere } = device
  const life = alive ? '' : alive === undefined ? '/alive?' : '/dead'
  const use = runningSomewhere ? '/running' : runningSomewhere === undefined ? '/running?' : '/idle'
  return `#${deviceId}/${transportText(device)}@${nominalSampleRate}${life}${use}`
}

/** macOS writes many of its codes as four characters in one number; this gives them back, if that is what it is. */
export function osStatusFourCC(code: number | undefined): string | undefined {
  if (!code) return undefined
  const characters = [24, 16, 8, 0].map((shift) => String.fromCharCode((code >>> shift) & 0xff)).join('')
  return /^[ -~]{4}$/.test(characters) ? characters : undefined
}

function transportText({ transportType }: AudioDevice): string {
  return (osStatusFourCC(transportType) ?? String(transportType)).trim()
}
