import type { Page } from 'playwright-core'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../../backend/meetings/transcript.ts'
import { startBackend, type Backend } from '../../backend/start-backend.ts'
import { environmentOf } from './environment-of.ts'
import { openHomePage } from './open-home-page.ts'
import { eventually, RunningApp } from './running-app.ts'
import { signedInHome } from './signed-in-home.ts'

/** The macOS edition with a backend and a sound card of its own, for a call in which only the far side speaks. */
export class FarSideCall {
  readonly backend: Backend
  readonly sound: VirtualSound
  readonly home: string
  app!: RunningApp
  page!: Page

  private constructor(backend: Backend, sound: VirtualSound) {
    this.backend = backend
    this.sound = sound
    this.home = signedInHome(backend)
  }

  static async prepare(): Promise<FarSideCall> {
    return new FarSideCall(await startBackend(), await VirtualSound.start())
  }

  async startApp(more: NodeJS.ProcessEnv = {}): Promise<void> {
    const environment = { ...environmentOf(this.backend), KIROA_HOST_PLATFORM: 'darwin' }
    this.app = new RunningApp({ home: this.home, environment: { ...environment, ...this.sound.environment, ...more } })
    this.page = await this.app.mainPage()
    await openHomePage(this.page)
    await this.app.says('Speaker identification flags set (enabled=true')
  }

  /** Answers when the far side is heard, and looked for by name. */
  async record(): Promise<void> {
    await this.page.getByRole('button', { name: 'New note', exact: true }).click()
    await eventually(() =>
      this.page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
    )
    await this.app.says('Speaker identification active')
  }

  /** Lets the far side say a sentence, and answers with the name under which the backend then holds it. */
  async speakerOf(sentence: string, voice: 'rms' | 'kal16'): Promise<string | null> {
    const before = this.#saved().length
    await this.sound.say(sentence, 'speakers', voice)
    return (await eventually(() => this.#saved()[before])).speaker
  }

  /** Quits the app, and answers with all that it has written to its log or told the outside services, an error's trail included. */
  async everythingTold(): Promise<string> {
    const { events, monitoring, errorReports, logs } = this.backend.received
    await this.page.evaluate(() => reportError(new Error('A failure in the call')))
    await eventually(() => JSON.stringify(errorReports).includes('A failure in the call'))
    // Monitoring sends what it has when the page goes.
    await this.page.reload()
    await eventually(() => monitoring.length > 0)
    await this.app.quit()
    await eventually(() => JSON.stringify(logs).includes('speaker-identification-start'))
    return JSON.stringify([this.app.output, this.app.log, events, monitoring, errorReports, logs])
  }

  async end(): Promise<void> {
    await this.app.quit()
    await Promise.all([this.backend.close(), this.sound.stop()])
  }

  #saved() {
    const { records } = this.backend
    return transcriptOf(records, records.of('local_session').all()[0]?.meeting_id ?? '')
  }
}
