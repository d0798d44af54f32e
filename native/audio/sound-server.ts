import { execFile, execFileSync, type ExecFileOptions, spawn, type ChildProcess } from 'node:child_process'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { AudioOutputType } from './audio-module.ts'
import { hearSoundEvents, oneAtATime, type SoundEventSubjects } from './sound-events.ts'

/** What the server's JSON has in place of a text that is not ASCII. Only PipeWire has such names of devices. */
export const UNTOLD = '(null)'

/** What the sound server tells of an output ("sink") or an input ("source"), as far as it is used here. */
export interface SoundDevice {
  index: number
  name: string
  description: string
  state: string
  /** Such as "s16le 2ch 48000Hz". */
  sample_specification: string
  /** Such as "analog-output-headphones". */
  active_port?: string | null
  /** Of an output, the input that records it. Of such an input, the output; of a microphone, nothing. */
  monitor_source: string
  properties: Record<string, string>
}

/** What a program plays or records. */
export interface SoundStream {
  index: number
  /** Whether it stands still. */
  corked: boolean
  properties: Record<string, string>
}

export interface RecordingStream extends SoundStream {
  /** The index of the input. */
  source: number
}

export interface PlayingStream extends SoundStream {
  /** The index of the output. */
  sink: number
}

const execute = promisify(execFile)
/** A server that hangs must not leave a waiting process behind at each question. */
const ANSWER_LIMIT_MS = 3000

/**
 * Each start of a program stops the app for a moment. Whoever presses a button to record speaks already, so the microphone's recorder comes
 * first, and what is asked at the same press follows it.
 */
async function run(order: string[], options?: ExecFileOptions): Promise<string> {
  await nextTurn()
  return (await execute('pactl', order, { ...options, encoding: 'utf8' })).stdout
}

export function sampleRateOf(device: SoundDevice): number {
  return Number(/(\d+)Hz/.exec(device.sample_specification)?.[1])
}

/** What the sound comes out of. */
export function outputTypeOf(output: SoundDevice | undefined): AudioOutputType {
  if (!output) return 'unknown'
  const { 'device.bus': bus, 'device.api': api, 'device.form_factor': form } = output.properties
  if (bus === 'bluetooth' || api?.startsWith('bluez')) return 'bluetooth'
  return form?.startsWith('head') || output.active_port?.includes('head') ? 'headphones' : 'speaker'
}

/** The names of the default devices, of any letters. */
export async function defaultDevices(): Promise<{ sink: string; source: string }> {
  const answer = await run(['info'], answerOptions())
  const nameOf = (kind: string) => new RegExp(`^Default ${kind}: (.*)`, 'm').exec(answer)?.[1] ?? ''
  return { sink: nameOf('Sink'), source: nameOf('Source') }
}

/** Gives the server an order, such as to load a module, and waits until it is carried out. */
export function tellServer(...order: string[]): Promise<string> {
  return run(order)
}

export interface Recorder {
  stop: () => void
}

/** Records a device as signed 16-bit samples until it is stopped. `onEnd` tells of an end that nobody asked for. */
export function recordDevice(
  device: string,
  { sampleRate, channels }: { sampleRate: number; channels: number },
  { onAudio, onEnd }: { onAudio: (chunk: Buffer) => void; onEnd: () => void }
): Recorder {
  const format = ['--raw', '--format=s16le', `--rate=${sampleRate}`, `--channels=${channels}`, '--latency-msec=20']
  const recorder = spawn('parec', [...format, `--device=${device}`], { stdio: ['ignore', 'pipe', 'ignore'] })
  let isStopped = false
  if (device.endsWith('.monitor')) keepRecorder(recorder, ['source-output'], () => device)
  recorder.on('error', () => undefined)
  recorder.on('close', () => !isStopped && onEnd())
  recorder.stdout.on('data', (chunk: Buffer) => !isStopped && onAudio(chunk))
  return {
    stop: () => {
      isStopped = true
      recorder.kill()
    }
  }
}

/** PipeWire can forget an order to move a recorder, without a word. So long after each there is a look at where it is. */
const LOOK_MS = 250
/** What calls itself the recorder may never move. */
const MOST_ORDERS = 12

/**
 * Takes a recorder to the device that `choose` names, at once and at all news of the subjects. That also brings it back: while the last
 * microphone is unplugged an output stands in for it, and the server moves its listeners to the next microphone. Answers what does so when
 * `choose` has changed its mind.
 */
export function keepRecorder(recorder: ChildProcess, subjects: SoundEventSubjects, choose: () => string | Promise<string>): () => void {
  let ordersLeft = 0
  let nextLook: NodeJS.Timeout | undefined
  const streamsOfRecorder = async (): Promise<RecordingStream[]> => {
    const streams = await askServer<RecordingStream[]>('list', 'source-outputs')
    // Another program could give itself out for the recorder, so all are moved.
    return streams.filter(({ properties }) => properties['application.process.id'] === String(recorder.pid))
  }
  const order = oneAtATime(async () => {
    clearTimeout(nextLook)
    ordersLeft--
    try {
      const [device, streams] = await Promise.all([choose(), streamsOfRecorder()])
      // Where one is already, that is no news to the server.
      for (const { index } of streams) await tellServer('--', 'move-source-output', String(index), device)
      if (streams.length > 0 && ordersLeft > 0) nextLook = setTimeout(() => void look(device), LOOK_MS)
    } catch {
      // Without a server the recorder ends too.
    }
  })
  const look = async (device: string): Promise<void> => {
    try {
      const [number, streams] = await Promise.all([numberOfInput(device), streamsOfRecorder()])
      if (streams.some(({ source }) => source !== number)) order()
    } catch {
      // The same.
    }
  }
  const move = (): void => {
    ordersLeft = MOST_ORDERS
    order()
  }
  const letGo = hearSoundEvents(subjects, move)
  recorder.stdout?.once('data', move)
  recorder.on('close', () => {
    letGo()
    clearTimeout(nextLook)
  })
  return move
}

/** Of an input that goes by its name or its number. */
async function numberOfInput(device: string): Promise<number> {
  const name = device === '@DEFAULT_MONITOR@' ? `${(await defaultDevices()).sink}.monitor` : device
  const inputs = (await run(['list', 'short', 'sources'], answerOptions())).split('\n').map((line) => line.split('\t'))
  return Number(inputs.find(([number, itsName]) => number === name || itsName === name)?.[0])
}

export async function askServer<Answer>(...question: string[]): Promise<Answer> {
  return JSON.parse(await run(['--format=json', ...question], answerOptions())) as Answer
}

/** Waits for the answer in this process's one thread, as a call of a native module does. That takes some 10 ms, and more on a busy machine. */
export function askServerAtOnce<Answer>(...question: string[]): Answer {
  return JSON.parse(execFileSync('pactl', ['--format=json', ...question], { ...answerOptions(), stdio: 'pipe' })) as Answer
}

/** Other languages write numbers with a comma, which breaks the JSON. */
function answerOptions() {
  return { env: { ...process.env, LC_ALL: 'C' }, encoding: 'utf8', timeout: ANSWER_LIMIT_MS, maxBuffer: Infinity } as const
}
