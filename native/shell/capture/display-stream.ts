import { randomUUID, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { ffmpegProgram } from '../../ffmpeg/ffmpeg-program.ts'
import type { DisplayStreamOffer, DisplayWish } from '../../page-runtime/message-codec.ts'
import { app } from '../app.ts'
import type { Rectangle, Size } from '../geometry.ts'
import { screens } from '../screens.ts'
import { spawnWatched } from '../spawn-watched.ts'
import { connectToWindows, pixelsOf } from './capture-sources.ts'
import type { SourceArea, X11Windows } from './x11-windows.ts'

/** More would cost much and show little of a meeting. */
const FRAME_RATE = 15
/** For a page that wishes none. */
const SIZE: Size = { width: 1280, height: 720 }
const LOOK_EVERY_MS = 200
/** A page that has not asked again by then has stopped its track, or is gone. */
const PAGE_GRACE_MS = 30_000
const MOST_FAILURES = 5
/** After the end the page asks once more, and a closed port would be an error in its console. */
const LAST_ANSWER_MS = 5000
const PICTURES_FOLLOW =
  'HTTP/1.1 200 OK\r\ncontent-type: application/octet-stream\r\ncache-control: no-store\r\naccess-control-allow-origin: *\r\nconnection: close\r\n\r\n'
const NO_MORE_PICTURES = 'HTTP/1.1 204 No Content\r\naccess-control-allow-origin: *\r\nconnection: close\r\n\r\n'

/**
 * The pictures of one window or screen for one page. The page asks a port of this machine, and FFmpeg writes raw frames straight
 * into that connection, past the main process. When the source changes its size the answer ends, and the page asks again.
 */
export class DisplayStream {
  readonly #windows: X11Windows
  readonly #window: number | undefined
  readonly #displayId: string
  readonly #size: Size
  readonly #frameRate: number
  readonly #secret = Buffer.from(randomUUID())
  readonly #server: Server = createServer((request) => {
    const { socket } = request
    this.#answer(request, socket).catch(() => socket.destroy())
  })
  #stopGrabbing: (() => void) | undefined
  /** Over which the page has asked last. */
  #connection: Socket | undefined
  #grace: NodeJS.Timeout | undefined
  #failures = 0
  #hasEnded = false

  private constructor(windows: X11Windows, sourceId: string, wish: DisplayWish) {
    const [kind, name = ''] = sourceId.split(':')
    const wished = (value: unknown, usual: number): number => (typeof value === 'number' && value >= 2 ? value : usual)
    this.#windows = windows
    this.#window = kind === 'window' ? Number(name) : undefined
    this.#displayId = name
    this.#size = evenSides({ width: wished(wish.width, SIZE.width), height: wished(wish.height, SIZE.height) })
    this.#frameRate = Math.min(wished(wish.maxFrameRate, FRAME_RATE), FRAME_RATE)
  }

  static async open(sourceId: string, wish: DisplayWish): Promise<DisplayStream> {
    const stream = new DisplayStream(await connectToWindows(), sourceId, wish)
    try {
      await stream.#begin()
      return stream
    } catch (error) {
      stream.end()
      throw error
    }
  }

  get offer(): DisplayStreamOffer {
    const { port } = this.#server.address() as AddressInfo
    return { url: `http://127.0.0.1:${port}/`, secret: String(this.#secret), frameRate: this.#frameRate, ...this.#size }
  }

  end(): void {
    if (this.#hasEnded) return
    this.#hasEnded = true
    clearTimeout(this.#grace)
    this.#stopGrabbing?.()
    this.#server.unref()
    setTimeout(() => this.#server.close().closeAllConnections(), LAST_ANSWER_MS).unref()
    this.#windows.close()
  }

  async #begin(): Promise<void> {
    if (this.#window === undefined) await screens.ready()
    else await this.#windows.uncover([this.#window])
    if ((await this.#look()) === 'gone') throw new Error('The window or screen is gone.')
    await once(this.#server.listen(0, '127.0.0.1'), 'listening')
    this.#awaitPage()
  }

  #awaitPage(): void {
    clearTimeout(this.#grace)
    if (!this.#hasEnded) this.#grace = setTimeout(() => this.end(), PAGE_GRACE_MS)
  }

  async #answer(request: IncomingMessage, page: Socket): Promise<void> {
    // Any program of this machine can reach the port, and any page in a browser.
    const isSecretLong = request.headers['content-length'] === String(this.#secret.length)
    if (!isSecretLong || !timingSafeEqual(await buffer(request), this.#secret)) throw new Error('A stranger asked for the pictures.')
    clearTimeout(this.#grace)
    this.#connection = page
    try {
      const area = await this.#untilInSight(page)
      if (area) await this.#grab(area, page)
      else if (!page.destroyed) page.end(NO_MORE_PICTURES)
    } finally {
      // While this process is busy, the page may ask again before the end of its last pictures is known here.
      if (this.#connection === page) this.#awaitPage()
    }
  }

  /** Waits for a minimised window to come back. Nothing when the source or the page has gone. */
  async #untilInSight(page: Socket): Promise<Rectangle | undefined> {
    while (!page.destroyed && !this.#hasEnded) {
      const area = await this.#look()
      if (typeof area === 'object') return page.destroyed ? undefined : area
      if (area === 'gone') this.end()
      else await delay(LOOK_EVERY_MS)
    }
    return undefined
  }

  async #grab(area: Rectangle, page: Socket): Promise<void> {
    await new Promise((written) => page.write(PICTURES_FOLLOW, written))
    if (this.#hasEnded) return void page.end()
    this.#stopGrabbing?.()
    const { child, ended } = spawnWatched(ffmpegProgram(), this.#arguments(area), { output: page })
    // From here on the connection is FFmpeg's alone, and ends with it.
    page.destroy()
    const stop = (this.#stopGrabbing = () => void child.kill('SIGKILL'))
    const hasChanged = async (): Promise<boolean> => !isDeepStrictEqual(await this.#look(), area)
    const watch = setInterval(() => void hasChanged().then((isOther) => isOther && stop()), LOOK_EVERY_MS)
    const startedAt = performance.now()
    const failure = await ended
    clearInterval(watch)
    const hasFailed = performance.now() - startedAt < PAGE_GRACE_MS && !child.killed && !(await hasChanged())
    this.#failures = hasFailed ? this.#failures + 1 : 0
    if (this.#failures < MOST_FAILURES) return
    app.emit('problem', `The window or screen could not be captured (${failure})`)
    this.end()
  }

  async #look(): Promise<SourceArea> {
    if (this.#hasEnded) return 'gone'
    if (this.#window !== undefined) return await this.#windows.areaOf(this.#window)
    const display = screens.displays.find(({ id }) => id === this.#displayId)
    return display ? pixelsOf(display) : 'gone'
  }

  #arguments(area: Rectangle): string[] {
    const grabbed = evenSides(area)
    const { width, height } = this.#size
    const fit = 'force_original_aspect_ratio=decrease:force_divisible_by=2'
    const scaled = `scale=${width}:${height}:${fit}:flags=bilinear:out_color_matrix=bt709,format=yuv420p`
    return [
      ...['-nostdin', '-loglevel', 'error', '-filter_threads', '1', '-probesize', '32', '-f', 'x11grab'],
      ...['-framerate', String(this.#frameRate), '-video_size', `${grabbed.width}x${grabbed.height}`],
      ...(this.#window === undefined ? [] : ['-window_id', String(this.#window)]),
      ...['-i', `${process.env.DISPLAY}+${area.x},${area.y}`],
      ...['-vf', `${scaled},pad=${width}:${height}:-1:-1`, '-pix_fmt', 'yuv420p'],
      ...['-threads', '1', '-f', 'rawvideo', '-']
    ]
  }
}

/** Such a frame has one colour for four pixels. An odd row is left out, since scaling by so little would blur all text. */
function evenSides({ width, height }: Size): Size {
  return { width: Math.max(2, width & ~1), height: Math.max(2, height & ~1) }
}
