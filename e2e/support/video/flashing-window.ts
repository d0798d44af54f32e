/*
 * Shows a window that turns white while sound comes out of the virtual speakers, so that a
 * recording's picture can be compared with its sound. The tone is played to the speakers, a
 * recorder listens at their monitor, and what it hears switches a white inner window on and off.
 * Playing and showing are thus linked through the sound server alone.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import x11, { type Client, type Display } from 'x11'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { eventually, newHome } from '../running-app.ts'

const SIZE = { width: 640, height: 360 }
/**
 * Atoms that X11 predefines, WM_NAME and STRING, so they need no lookup.
 */
const ATOMS = { name: 39, text: 31 }
/**
 * Well above the quarter of a second below which the analysis of a video takes a gap for a
 * stutter.
 */
const PAUSE_MS = 500

/** Another program's black window, which is white for as long as a tone sounds from the speakers. */
export class FlashingWindow {
  static readonly TITLE = 'Flashing window'

  readonly #sound: VirtualSound
  readonly #client: Client
  readonly #ear: ChildProcess
  readonly #tone = join(newHome(), 'tone.wav')
  #hasHeardSilence = false

  private constructor(sound: VirtualSound, { client, screen }: Display, { width, height }: typeof SIZE) {
    this.#sound = sound
    this.#client = client
    execFileSync('sox', ['-n', '-r', '48000', this.#tone, 'synth', '0.5', 'sine', '880', 'vol', '0.5'])
    const [window, light] = [client.AllocID(), client.AllocID()]
    client.CreateWindow(window, screen[0]!.root, 0, 0, width, height, 0, 0, 0, 0, { backgroundPixel: 0 })
    // A child as large as its parent: mapped, it covers the black with white, and unmapped, it
    // uncovers it.
    client.CreateWindow(light, window, 0, 0, width, height, 0, 0, 0, 0, { backgroundPixel: 0xffffff })
    client.ChangeProperty(0, window, ATOMS.name, ATOMS.text, 8, Buffer.from(FlashingWindow.TITLE))
    client.MapWindow(window)

    // The window listens for the tone, because a player takes its time to start.
    const options = ['--device=speakers.monitor', '--raw', '--format=s16le', '--channels=1', '--latency-msec=10']
    this.#ear = spawn('parec', options, { env: { ...process.env, ...sound.environment }, stdio: ['ignore', 'pipe', 'ignore'] })
    this.#ear.stdout!.on('data', (samples: Buffer) => {
      // Even silent samples show that the recorder is running.
      this.#hasHeardSilence = true
      // Digital silence is nothing but zero bytes. This needs the raw format, as a file header
      // would count as sound.
      if (samples.some((byte) => byte !== 0)) client.MapWindow(light)
      else client.UnmapWindow(light)
    })
  }

  static async open(sound: VirtualSound, size = SIZE): Promise<FlashingWindow> {
    const display = await new Promise<Display>((resolve, reject) =>
      x11.createClient({ display: process.env.DISPLAY }, (error, opened) => (error ? reject(error) : resolve(opened)))
    )
    const window = new FlashingWindow(sound, display, size)
    // A tone played before the recorder runs would pass without a flash.
    await eventually(() => window.#hasHeardSilence)
    return window
  }

  /** Each flash has a pause before it. */
  async flash(times: number): Promise<void> {
    for (let count = 0; count < times; count++) {
      await wait(PAUSE_MS)
      await this.#sound.play(this.#tone, 'speakers')
    }
  }

  async close(): Promise<void> {
    if (!this.#ear.kill()) return
    // After 'close' no more samples arrive, so the handler cannot draw through a terminated
    // client.
    await once(this.#ear, 'close')
    this.#client.terminate()
  }
}
