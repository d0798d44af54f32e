import { tellServer } from '../sound-server.ts'

/** By this part of their names, the server's modules are found again. */
const TAG = 'kiroa-echo'
/** The device that delivers the microphone without the echo. */
const ECHO_CANCELLED_SOURCE = `${TAG}-cancelled`

/** Only the echo is taken out. By itself the canceller would also turn the user's microphone up and down. */
const SETTINGS = 'analog_gain_control=0 digital_gain_control=0 noise_suppression=0 high_pass_filter=0'

/**
 * Lets the sound server take the sound of an output out of a microphone's. Its canceller knows only what is played through the
 * canceller itself, so it is given a copy of the output's sound, which then goes nowhere. Answers with the source to record.
 */
export async function loadEchoCanceller(microphone: string, output: string): Promise<string> {
  // A killed app may have left its modules loaded.
  await unloadEchoCanceller()
  await load('module-null-sink', { sink_name: `${TAG}-void`, rate: '16000', channels: '1', norewinds: '1' })
  await load('module-echo-cancel', {
    source_master: microphone,
    source_name: ECHO_CANCELLED_SOURCE,
    sink_master: `${TAG}-void`,
    sink_name: `${TAG}-copy`,
    rate: '16000',
    channels: '1',
    aec_method: 'webrtc',
    aec_args: `"${SETTINGS}"`
  })
  // When the server was held up the copy runs late, and no echo is found in it. By itself it would stay so for minutes.
  const keepUp = { adjust_time: '1', fast_adjust_threshold_msec: '100' }
  await load('module-loopback', { source: `${output}.monitor`, sink: `${TAG}-copy`, latency_msec: '5', ...keepUp })
  return ECHO_CANCELLED_SOURCE
}

export async function unloadEchoCanceller(): Promise<void> {
  const modules = (await tellServer('list', 'short', 'modules')).split('\n').filter((module) => module.includes(TAG))
  for (const module of modules.toReversed()) {
    // The last recording may just have unloaded it.
    await tellServer('unload-module', module.split('\t')[0]!).catch(() => undefined)
  }
}

async function load(module: string, settings: Record<string, string>): Promise<void> {
  await tellServer('load-module', module, ...Object.entries(settings).map(([name, value]) => `${name}=${value}`))
}
