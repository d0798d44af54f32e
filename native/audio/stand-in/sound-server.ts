import { execFile, execFileSync, spawn, type ExecFileSyncOptionsWithStringEncoding } from 'node:child_process'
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
  properties: Record<string, string>
}

/** What a program records. */
interface RecordingStream {
  index: number
  /** The index of the input. */
  source: number
  /** Whether it stands still. */
  corked: boolean
  properties: Record<string, string>
}

const run = promisify(execFile)

/** The default microphone or output, if there is a sound server and a device. */
export function defaultDevice(kind: 'sink' | 'source'): SoundDevice | undefined {
  try {
    const name = askServer<Record<string, string>>('info')[`default_${kind}_name`]
    return askServer<SoundDevice[]>('list', `${kind}s`).find((device) => device.name === name)
  } catch {
    return undefined
  }
}

/** Whether PipeWire plays the part of PulseAudio. */
export function isPipeWire(): boolean {
  return /pipewire/i.test(askServer<{ server_name: string }>('info').server_name)
}

export function listSources(): SoundDevice[] {
  return askServer('list', 'sources')
}

export function listRecordingStreams(): RecordingStream[] {
  return askServer('list', 'source-outputs')
}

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
  const letGo = device.endsWith('.monitor') ? hearSoundEvents('source-output', () => bringBack(recorder.pid, device)) : undefined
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
function bringBack(recorder: number | undefined, device: string): void {
  try {
    const stream = listRecordingStreams().find(({ properties }) => properties['application.process.id'] === String(recorder))
    const source = stream && listSources().find(({ index }) => index === stream.source)
    if (source && !source.name.endsWith('.monitor')) execFile('pactl', ['move-source-output', String(stream.index), device])
  } catch {
    // Without a server the recorder ends too.
  }
}

/** Waits for the answer in the app's one thread, as a call of a native module does; it takes some 10 ms. */
function askServer<Answer>(...question: string[]): Answer {
  const options: ExecFileSyncOptionsWithStringEncoding = { env: inEnglish(), timeout: 2000, encoding: 'utf8', stdio: 'pipe' }
  return JSON.parse(execFileSync('pactl', ['--format=json', ...question], options)) as Answer
}

/** Other languages write numbers with a comma, which breaks the JSON, and translate the events. */
function inEnglish(): NodeJS.ProcessEnv {
  return { ...process.env, LC_ALL: 'C' }
}
