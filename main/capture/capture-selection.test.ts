/*
 * Puts simulated machines before the real selection code and compares what it chooses. Only the
 * platform, the native module, the opt-in flag and the check for the helper program are mocked;
 * the rules in between run as they are. The mocks look at the shared variable `machine` whenever
 * they are called, so each case must assign it before it asks.
 */
import { expect, it, vi } from 'vitest'
import type { AudioModule } from '#native/audio/audio-module.ts'
import { loadAudioModule } from '#native/audio/load-audio-module.ts'
import { hostPlatform, type HostPlatform } from '#native/host/host-platform.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { isSystemAudioEnabled } from '../core/permissions/permission-flags.ts'
import { isAudioHelperInstalled } from '../core/sound/audio-helper.ts'
import { getSystemAudioCaptureMethod, supportsMidRecordingModeChange } from '../core/sound/system-audio-method.ts'
import { selectInitialCapture } from './capture-selection.ts'

vi.mock('#native/host/host-platform.ts')
vi.mock('#native/audio/load-audio-module.ts')
vi.mock('../core/permissions/permission-flags.ts')
vi.mock('../core/sound/audio-helper.ts')

interface Machine {
  platform: HostPlatform
  hasHelper: boolean
  /** Windows: the user has switched the computer's own sound on. */
  isOptedIn: boolean
  /** macOS: the native module can open a process tap. */
  hasTap: boolean
  /**
   * The type decides whether headphones are connected; the transport can rule out the echo
   * canceller.
   */
  output: { type: string; transport: string }
  canCancelEcho: boolean
}

/**
 * The machine on which everything works, playing through its own speakers. The others are copies
 * that differ in a few fields.
 */
const mac: Machine = {
  platform: 'darwin',
  hasHelper: true,
  isOptedIn: true,
  hasTap: true,
  output: { type: 'speaker', transport: 'builtin' },
  canCancelEcho: true
}
const macWithHeadphones: Machine = { ...mac, output: { type: 'headphones', transport: 'usb' } }
/**
 * Still plays through speakers, which on Windows does not stop both sources from being recorded.
 */
const windows: Machine = { ...mac, platform: 'win32', hasTap: false, canCancelEcho: false }

let machine = mac
/**
 * Has only the methods that these cases need. They are functions rather than fixed values, so one
 * object serves every machine.
 */
const module: Partial<AudioModule> = {
  isAvailable: () => machine.hasTap,
  // The cast only satisfies the type; at run time this may be "headphones" too.
  getAudioOutputType: () => machine.output.type as 'speaker',
  getAudioOutputDetails: () => machine.output,
  isEchoCancellationAvailable: () => machine.canCancelEcho
}
vi.mocked(loadAudioModule).mockReturnValue(module as AudioModule)
vi.mocked(hostPlatform).mockImplementation(() => machine.platform)
vi.mocked(isAudioHelperInstalled).mockImplementation(() => machine.hasHelper)
vi.mocked(isSystemAudioEnabled).mockImplementation(() => machine.isOptedIn)

const both = { mode: 'mic-and-speaker', topology: 'standard' }
const microphone = { mode: 'mic-only', topology: 'standard' }
const withoutEcho = { mode: 'mic-and-speaker', topology: 'native-aec' }

// The wish for echo cancellation counts only on macOS with a process tap, a permission for it, a
// suitable output and a module that can do it. Otherwise the ordinary rule decides: over the
// network "airplay" rules out the canceller, and as the type is "speaker", only the microphone is
// left. A permission of "unknown" allows neither way.
it.each<[string, Machine, SystemAudioPermissionDetail, { echoCancellation?: boolean }, object]>([
  ['Windows', windows, 'legacy-granted', {}, both],
  ['Windows, not switched on', { ...windows, isOptedIn: false }, 'available-not-granted', {}, microphone],
  ['Windows without the helper program', { ...windows, hasHelper: false }, 'unavailable', {}, microphone],
  ['Windows, asked for echo cancellation', windows, 'legacy-granted', { echoCancellation: true }, both],
  ['macOS with headphones', macWithHeadphones, 'dedicated-granted', {}, both],
  ['macOS with headphones and only the helper program', { ...macWithHeadphones, hasTap: false }, 'dedicated-granted', {}, both],
  ['macOS with headphones, not permitted', macWithHeadphones, 'unknown', { echoCancellation: true }, microphone],
  ['macOS through speakers', mac, 'dedicated-granted', {}, microphone],
  ['macOS through speakers, without their echo', mac, 'dedicated-granted', { echoCancellation: true }, withoutEcho],
  ['macOS with an old module', { ...mac, canCancelEcho: false }, 'dedicated-granted', { echoCancellation: true }, microphone],
  [
    'macOS playing over the network',
    { ...mac, output: { type: 'speaker', transport: 'airplay' } },
    'legacy-granted',
    { echoCancellation: true },
    microphone
  ]
])('%s', (_, situation, detail, wishes, selection) => {
  machine = situation
  expect(selectInitialCapture(detail, wishes)).toEqual(selection)
})

it('takes the best way to the computer’s own sound that there is', () => {
  // Gives the method together with whether the mode can change in mid-recording.
  const methodOf = (situation: Machine) => {
    machine = situation
    return [getSystemAudioCaptureMethod(), supportsMidRecordingModeChange()]
  }
  // A process tap goes before the helper program, although this machine has both.
  expect(methodOf(mac)).toEqual(['process-tap', true])
  expect(methodOf({ ...mac, hasTap: false })).toEqual(['screencapturekit', true])
  expect(methodOf({ ...mac, hasTap: false, hasHelper: false })).toEqual(['none', false])
  // Windows can capture here, yet cannot change the mode while it records.
  expect(methodOf(windows)).toEqual(['wasapi-loopback', false])
  expect(methodOf({ ...windows, isOptedIn: false })).toEqual(['none', false])
})
