import { execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'

const LISTENING_LIMIT_MS = 2500
/** 128 ms of sound. */
const ENOUGH_BYTES = 4096

const run = promisify(execFile)

export interface SoundSystem {
  hasMicrophone: boolean
  /** Whether programs can hear what the computer plays. */
  hasMonitor: boolean
}

/** Asks the sound server of Linux what there is to record. Without a server there is nothing. */
export async function readSoundSystem(): Promise<SoundSystem> {
  try {
    const { stdout } = await run('pactl', ['--format=json', 'info'], { timeout: 3000 })
    const { default_sink_name: sink, default_source_name: source } = JSON.parse(stdout) as Record<string, string>
    // Without a microphone, the server offers the computer's own sound as the source.
    return { hasMonitor: isDevice(sink), hasMicrophone: isDevice(source) && source !== `${sink}.monitor` }
  } catch {
    return { hasMicrophone: false, hasMonitor: false }
  }
}

/** Listens for a moment to what the computer plays. Silence is sound too. */
export function hearsMonitor(): Promise<boolean> {
  return new Promise((resolve) => {
    const recorder = spawn('parec', ['--device=@DEFAULT_MONITOR@', '--format=s16le', '--rate=16000', '--channels=1', '--latency-msec=50'], {
      stdio: ['ignore', 'pipe', 'ignore']
    })
    let bytes = 0
    const finish = (): void => {
      clearTimeout(timer)
      recorder.kill()
      resolve(bytes >= ENOUGH_BYTES)
    }
    const timer = setTimeout(finish, LISTENING_LIMIT_MS)
    recorder.once('error', finish)
    recorder.once('close', finish)
    recorder.stdout.on('data', (chunk: Buffer) => {
      bytes += chunk.length
      if (bytes >= ENOUGH_BYTES) finish()
    })
  })
}

/** The server names a device that is missing with nothing or with a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string | undefined): boolean {
  return Boolean(name) && !name?.startsWith('@')
}
