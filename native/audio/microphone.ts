import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { app } from '../shell/app.ts'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { prepareEchoCanceller } from './echo/echo-canceller.ts'
import { EchoFreeMicrophone } from './echo/echo-free-microphone.ts'
import { watchMicrophone } from './sound-system.ts'

/** A microphone that delivers nothing for this long is taken for broken. */
const SILENCE_LIMIT_S = 10

/** Shorter chunks would cost the app more time, longer ones would make the level meter jump. */
const CHUNK_MS = 100
const CHUNK_BYTES = 32 * CHUNK_MS

const SOX_FORMAT = ['-r', '16000', '-c', '1', '-b', '16', '-e', 'signed-integer']
const SOX_INPUT = ['-V1', '-q', '--buffer', String(CHUNK_BYTES / 2), ...SOX_FORMAT, '--default-device']
/**
 * On Linux SoX would go by way of ALSA, where one start in three gets no sound from PipeWire. The name is the microphone's own: the sound
 * server takes a program back to where one of that name was, and the recorder of the computer's sound was at an output.
 */
const RECORDER: [program: string, ...options: string[]] =
  process.platform === 'linux'
    ? ['parec', '--raw', '--format=s16le', '--rate=16000', '--channels=1', '--client-name=Kiroa microphone', `--latency-msec=${CHUNK_MS}`]
    : ['sox', ...SOX_INPUT, '-t', 'raw', ...SOX_FORMAT, '-L', '-']

export interface MicrophoneCallbacks {
  /**
   * Signed 16-bit little-endian samples at 16 000 Hz, one channel. A chunk can end within a sample. `delayMs` says how long ago its end was
   * heard: to take out an echo takes a moment.
   */
  onAudio: (chunk: Buffer, delayMs: number) => void
  /** The recording has ended by itself. Told once; no sound comes after it. */
  onError: (error: Error) => void
}

export interface MicrophoneRecording {
  /** Ends the recording. What was heard until then is delivered at once, and nothing is called back after it. */
  stop: () => void
}

type Recorder = ChildProcessByStdio<Writable | null, Readable, Readable>

/** Becomes the next recorder. */
let standby: ChildProcessByStdio<Writable, Readable, Readable> | undefined

/**
 * Lets every recording from now on begin sooner. On Linux the start of a program stops the app, for 0.2 s on a busy machine, and whoever
 * presses a button to record speaks already. So a shell stands ready that only has to turn into the recorder. Until then it holds no
 * microphone, and it ends with the app.
 */
export function prepareMicrophone(): void {
  prepareEchoCanceller()
  startStandby()
}

function startStandby(): void {
  if (process.platform !== 'linux') return
  standby = spawn('sh', ['-c', 'read -r _ && exec "$@"', 'sh', ...RECORDER], { stdio: 'pipe', env: prepareEnvironment() })
  // The shell may have ended. Then another one is started, or the recording fails.
  standby.on('error', () => undefined)
  standby.stdin.on('error', () => undefined)
}

function startRecorder(): Recorder {
  const ready = standby
  standby = undefined
  if (ready?.exitCode === null && ready.signalCode === null) {
    ready.stdin.end('\n')
    return ready
  }
  const [program, ...options] = RECORDER
  return spawn(program, options, { stdio: ['ignore', 'pipe', 'pipe'], env: prepareEnvironment(), windowsHide: true })
}

/** The recording under way. */
let recorded: EchoFreeMicrophone | undefined

/**
 * Tells the recording what the computer plays. From loudspeakers the microphone hears that, too, and it is taken out of its sound, which
 * takes a moment. `pass` gets the computer's sound when that of the microphone has come as far, so that the two stay in step. Answers
 * whether the next piece has to wait for the microphone.
 */
export function hearComputer(chunk: Buffer, pass: (chunk: Buffer) => void): boolean {
  if (recorded) return recorded.hearComputer(chunk, pass)
  pass(chunk)
  return false
}

/** Records the default microphone. */
export function recordMicrophone({ onAudio, onError }: MicrophoneCallbacks): MicrophoneRecording {
  const isPrepared = standby !== undefined
  const recorder = startRecorder()
  let isOver = false
  let complaint = ''
  let silentSeconds = 0
  let isMicrophone = true
  let waiting = Buffer.alloc(0)
  const sound = new EchoFreeMicrophone(onAudio)
  recorded = sound
  const stopWatching = process.platform === 'linux' ? watchMicrophone((isOne) => (isMicrophone = isOne)) : undefined

  const stop = (): void => {
    if (isOver) return
    isOver = true
    if (recorded === sound) recorded = undefined
    clearInterval(watch)
    stopWatching?.()
    // Asked politely, the recorder would wait for a microphone that delivers nothing, and hold it for ever.
    recorder.kill('SIGKILL')
    if (isPrepared && !standby) startStandby()
    sound.end()
  }
  const fail = (error: Error): void => {
    if (isOver) return
    stop()
    onError(error)
  }
  // Seconds are counted, not measured: a computer that wakes from sleep has not been waiting for its microphone.
  const watch = setInterval(() => {
    if (++silentSeconds >= SILENCE_LIMIT_S) fail(new Error(`The microphone delivered nothing for ${SILENCE_LIMIT_S} s`))
  }, 1000)

  recorder.on('error', fail)
  recorder.on('close', (code, signal) => fail(new Error(`The microphone recorder ended (${signal ?? code}) ${complaint}`.trim())))
  recorder.stderr.on('data', (text: Buffer) => (complaint = text.toString().trim()))
  recorder.stdout.on('data', (chunk: Buffer) => {
    // What the recorder wrote before it ended may come later.
    if (isOver) return
    if (isMicrophone) silentSeconds = 0
    // The sound server delivers less at a time while another program wants its sound sooner.
    waiting = Buffer.concat([waiting, isMicrophone ? chunk : Buffer.alloc(chunk.length)])
    if (waiting.length < CHUNK_BYTES) return
    sound.hear(waiting)
    waiting = Buffer.alloc(0)
  })
  return { stop }
}

/** Lets the SoX program be found that comes with the app, and on Windows also the microphone. */
function prepareEnvironment(): NodeJS.ProcessEnv {
  const folder = join(bundledProgramsFolder(), 'sox', app.isPackaged ? '' : `${process.platform}-${process.arch}`)
  const environment = { ...process.env, PATH: [folder, process.env.PATH].join(delimiter) }
  return process.platform === 'win32' ? { AUDIODRIVER: 'waveaudio', ...environment } : environment
}
