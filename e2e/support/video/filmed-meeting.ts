import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { startBackend, type Backend } from '../../../backend/start-backend.ts'
import { environmentOf } from '../environment-of.ts'
import { openHomePage } from '../open-home-page.ts'
import { openMeeting, planMeeting } from '../planned-meeting.ts'
import { eventually, RunningApp } from '../running-app.ts'
import { signedInHome } from '../signed-in-home.ts'
import { FLASHES } from './flashes-and-tones.ts'
import type { FlashingWindow } from './flashing-window.ts'

/** The app of a user who records meetings as video, with a backend and a sound card of its own. */
export class FilmedMeeting {
  readonly backend: Backend
  readonly sound: VirtualSound
  readonly home: string
  app!: RunningApp
  page!: Page
  meetingId = ''

  private constructor(backend: Backend, sound: VirtualSound) {
    this.backend = backend
    this.sound = sound
    this.home = signedInHome(backend)
  }

  static async prepare(sound?: VirtualSound): Promise<FilmedMeeting> {
    return new FilmedMeeting(await startBackend(), sound ?? (await VirtualSound.start()))
  }

  /** Also after a crash. The videos are of the smallest size, which a loaded machine can still encode. */
  async startApp(): Promise<void> {
    this.app = new RunningApp({ home: this.home, environment: { ...environmentOf(this.backend), ...this.sound.environment } })
    this.page = await this.app.mainPage()
    await openHomePage(this.page)
    await this.page.evaluate(() => localStorage.setItem('kiroa-desktop-meeting-media-recording-resolution', '720p'))
    await eventually(() => this.page.evaluate(() => window.desktopBridge.meetingMediaPoc.isAvailable()))
  }

  dockButton(name: string): Locator {
    return this.page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
  }

  /** Starts the recording of a new meeting. The app then asks what to film. */
  async record(title: string): Promise<void> {
    this.meetingId = planMeeting(this.backend, title)
    await openMeeting(this.page, this.meetingId)
    await this.dockButton('Start recording').click()
  }

  /** Selects a window in the picker, and answers with the picker. */
  async select(windowTitle: string): Promise<Locator> {
    const picker = this.page.getByRole('dialog', { name: 'Choose what to record' })
    const refresh = picker.getByRole('button', { name: 'Refresh', disabled: false })
    const tile = picker.getByRole('radio', { name: windowTitle })
    await eventually(async () => {
      await refresh.waitFor()
      // On a loaded machine a listing can run out of time.
      return (await tile.isVisible()) || (await refresh.click())
    }, 60_000)
    await tile.click()
    return picker
  }

  /** Answers that question with a window, and settles when picture and sound are being stored. */
  async film(windowTitle: string): Promise<void> {
    const picker = await this.select(windowTitle)
    await picker.getByRole('button', { name: 'Start recording' }).click()
    await picker.waitFor({ state: 'detached' })
    await this.hearsSpeakers()
  }

  /** Settles when the recording's nth transcription stream has the far side's sound. */
  async hearsSpeakers(stream = 1): Promise<void> {
    await eventually(async () => {
      const { openedStreamIds, audioCapture } = await this.page.evaluate(() => window.desktopBridge.recording.getDiagnostics())
      return openedStreamIds.length === stream && audioCapture?.systemAudio.flowing
    })
  }

  /** Has a window flash on the running video, and settles when the recorder has handed that over. */
  async flash(window: FlashingWindow): Promise<void> {
    const raw = join((await eventually(() => this.video())).root, 'raw')
    // The video is listed from its start on, and its folder only then made.
    const filmed = () => (existsSync(raw) ? readdirSync(raw).filter((name) => name.startsWith('capture')) : [])
    const bytes = () => filmed().reduce((sum, name) => sum + statSync(join(raw, name)).size, 0)
    const nextChunk = (before = bytes()) => eventually(() => bytes() > before)
    await nextChunk()
    await window.flash(FLASHES)
    await nextChunk()
    await nextChunk()
  }

  /** The meeting's last video, as the main process knows it. */
  video(): Promise<RecordingIndexEntry | null> {
    return this.page.evaluate((id) => window.desktopBridge.meetingMediaPoc.getLatestRecording(id), this.meetingId)
  }

  /** The file of that video, once the app has exported it. */
  async exported(): Promise<string> {
    return await eventually(async () => (await this.video())?.playback?.path, 90_000)
  }

  async end(): Promise<void> {
    await this.app.quit()
    await Promise.all([this.backend.close(), this.sound.stop()])
  }
}
