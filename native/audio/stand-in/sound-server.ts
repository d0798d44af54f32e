import { execFile, execFileSync, spawn } from 'node:child_process'
import { promisify } from 'node:util'
import { hearSoundEvents } from '../sound-events.ts'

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
  properties: Record<string, string>
}

/** What a program records. */
export interface RecordingStream {
  index: number
  /** The index of the input. */
  source: number
  /** Whether it stands still. */
  corked: boolean
  properties: Record<string, string>
}

const run = promisify(execFile)

export function sampleRateOf(device: SoundDevice): number {
  return Number(/(\d+)Hz/.exec(device.sample_specification)?.[1])
}

/** Gives the server an order, such as to load a module, and waits until it is carried out. */
export async function tellServer(...order: string[]): Promise<string> {
  return (await run('pactl', order)).stdout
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
  const letGo = device.endsWith('.monitor') ? hearSoundEvents(['source-output'], () => void bringBack(recorder.pid, device)) : undefined
  recorder.on('close', () => letGo?.())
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

/** While the last microphone is unplugged an output stands in for it, and the server moves its listeners to the next microphone. */
async function bringBack(recorder: number | undefined, device: string): Promise<void> {
  try {
    const streams = await askServer<RecordingStream[]>('list', 'source-outputs')
    const stream = streams.find(({ properties }) => properties['application.process.id'] === String(recorder))
    if (!stream) return
    const source = (await askServer<SoundDevice[]>('list', 'sources')).find(({ index }) => index === stream.source)
    if (source && !source.name.endsWith('.monitor')) await tellServer('move-source-output', String(stream.index), device)
  } catch {
    // Without a server the recorder ends too.
  }
}

export async function askServer<Answer>(...question: string[]): Promise<Answer> {
  return JSON.parse((await run('pactl', ['--format=json', ...question], answerOptions())).stdout) as Answer
}

/** Waits for the answer in this process's one thread, as a call of a native module does. That takes some 10 ms, and more on a busy machine. */
export function askServerAtOnce<Answer>(...question: string[]): Answer {
  return JSON.parse(execFileSync('pactl', ['--format=json', ...question], { ...answerOptions(), timeout: 2000, stdio: 'pipe' })) as Answer
}

/** Other languages write numbers with a comma, which breaks the JSON. */
function answerOptions() {
  return { env: { ...process.env, LC_ALL: 'C' }, encoding: 'utf8' } as const
}
