import { execFile } from 'node:child_process'
import { copyFile, mkdtemp } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { startVirtualSound, type SoundServerKind, type VirtualSoundServer } from '../../../scripts/virtual-sound.mjs'

const run = promisify(execFile)

/** Where something can sound: out of the computer, or in the room where its microphone stands. */
export type SoundPlace = 'speakers' | 'headphones' | 'room'

/**
 * A sound server of a test's own, with virtual speakers, headphones and microphone. No other server on the machine notices.
 *
 *     const sound = await VirtualSound.start()
 *     Object.assign(process.env, sound.environment) // or the environment of the app that is tested
 *     await sound.say('Good morning', 'room')
 *     await sound.stop()
 */
export class VirtualSound {
  /** Makes a process use these devices. */
  readonly environment: Record<string, string>
  /** Ends the server, and with it every program that plays or records there. */
  readonly stop: () => Promise<void>
  /** Ends the server and starts it anew, as an update of the system does. */
  readonly restart: () => Promise<void>
  readonly #folder: string

  private constructor({ folder, environment, restart, stop }: VirtualSoundServer) {
    this.#folder = folder
    this.environment = environment
    this.stop = stop
    this.restart = restart
  }

  static async start(server?: SoundServerKind): Promise<VirtualSound> {
    return new VirtualSound(await startVirtualSound(server))
  }

  /** Plays a sound file to its end. */
  async play(file: string, place: SoundPlace): Promise<void> {
    await this.#run('paplay', `--device=${place}`, file)
  }

  /** Speaks an English sentence to its end, in a voice that speech recognition understands. */
  async say(text: string, place: SoundPlace, voice?: 'rms' | 'kal16'): Promise<void> {
    await this.play(await this.speech(text, voice), place)
  }

  /** Writes a spoken sentence to a sound file, which is gone when the server is. */
  async speech(text: string, voice: 'rms' | 'kal16' = 'rms'): Promise<string> {
    const file = join(this.#folder, `${crypto.randomUUID()}.wav`)
    await run('flite', ['-voice', voice, '-t', text, '-o', file])
    return file
  }

  /** Whether any program records. The virtual microphone is listed too, but as nobody's. */
  async isRecorded(): Promise<boolean> {
    const isOfProgram = /^\d+\t\d+\t\d/m
    return isOfProgram.test((await this.#run('pactl', 'list', 'short', 'source-outputs')).stdout)
  }

  /** Makes another output the default one, as when headphones are plugged in or out. */
  async switchOutput(place: 'speakers' | 'headphones'): Promise<void> {
    await this.#run('pactl', 'set-default-sink', place)
  }

  /** Lets the microphone hear what the speakers play, 0.1 s later and softer by 10 dB, until the answered function is called. */
  async openSpeakers(): Promise<() => Promise<void>> {
    const way = ['source=speakers.monitor', 'sink=room', 'latency_msec=100', 'adjust_time=0']
    const module = (await this.#run('pactl', 'load-module', 'module-loopback', ...way)).stdout.trim()
    const playing = JSON.parse((await this.#run('pactl', '--format=json', 'list', 'sink-inputs')).stdout) as Record<string, unknown>[]
    const echo = playing.find(({ owner_module }) => String(owner_module) === module)
    // One in decibels would be relative, to a volume that the server remembers.
    const volume = Math.round(65_536 * 10 ** (-10 / 60))
    await this.#run('pactl', 'set-sink-input-volume', String(echo?.index), String(volume))
    return async () => {
      await this.#run('pactl', 'unload-module', module)
    }
  }

  /** Pulls out the only microphone. The answered function plugs it in again. */
  async unplugMicrophone(): Promise<() => Promise<void>> {
    await this.#run('pactl', 'unload-module', 'module-remap-source')
    return async () => {
      await this.#run('pactl', 'load-module', 'module-remap-source', 'source_name=microphone', 'master=room.monitor')
      await this.#run('pactl', 'set-default-source', 'microphone')
    }
  }

  /**
   * Runs a program of this name, such as "zoom", that holds a device until the answered function is called. What it plays is
   * silence, and `properties` is what it tells the server of itself. It is no child of the test, so that the tested app doesn't take
   * it for its own.
   */
  async runApp(name: string, use: 'records' | 'plays', device: string, properties: Record<string, string> = {}): Promise<() => void> {
    // A program that still runs could not be written again.
    const program = join(await mkdtemp(join(this.#folder, 'app-')), name)
    await copyFile('/usr/bin/pacat', program)
    const options = Object.entries(properties).map(([key, value]) => `--property=${key}=${value}`)
    options.push(...(use === 'records' ? ['--record'] : ['--playback', '/dev/zero']))
    const start = '"$0" "$@" >/dev/null 2>&1 & echo $!'
    const { stdout } = await this.#run('sh', '-c', start, program, '--raw', `--device=${device}`, ...options)
    return () => process.kill(Number(stdout))
  }

  #run(program: string, ...args: string[]): Promise<{ stdout: string }> {
    // Otherwise they read only the letters of ASCII in a name where the system has no language, as in a container.
    return run(program, args, { env: { ...process.env, ...this.environment, LC_ALL: 'C.UTF-8' } })
  }
}
