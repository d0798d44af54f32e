import type { DisplayOffer, DisplayStreamOffer, DisplayWish } from './message-codec.ts'

declare const MediaStreamTrackGenerator: new (options: { kind: 'video' }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> }
declare const MediaStreamTrackProcessor: new (options: { track: MediaStreamTrack }) => { readable: ReadableStream<VideoFrame> }

/** How long the first picture is waited for; a minimised window gives none. */
const FIRST_PICTURE_MS = 3000
/** While no picture comes the last one is shown again, so that a recording goes on. */
const REPEAT_MS = 500
/** Of what the desktop shares. What the shell sends has its own. */
const SHARED_FRAME_RATE = 15

// The page's own libraries wrap it later, and would keep a copy of all that comes.
const plainFetch = fetch

/**
 * Has `getDisplayMedia` ask the shell, which knows what the user has chosen, and when the desktop should have sent a picture of it.
 * The function that it answers with ends whatever the desktop shares with the page.
 */
export function replaceDisplayMedia(
  ask: (wish: DisplayWish) => Promise<DisplayOffer | undefined>,
  pictureIsDue: () => Promise<unknown>
): () => void {
  const { mediaDevices } = navigator
  if (!mediaDevices) return () => {}
  const askBrowser = mediaDevices.getDisplayMedia.bind(mediaDevices)
  let sharing = new AbortController()

  async function open(offer: DisplayOffer, { width, height }: DisplayWish): Promise<MediaStreamTrack> {
    if (!('surface' in offer)) return await new DisplayTrack(offer.frameRate).start(streamedPictures(offer), blackPicture(offer))
    const { signal } = sharing
    const video = { displaySurface: offer.surface, width: { max: width }, height: { max: height }, frameRate: { max: SHARED_FRAME_RATE } }
    const [shared] = (await askBrowser({ video })).getVideoTracks()
    // The end may have come before the browser's answer.
    if (signal.aborted) shared!.stop()
    signal.addEventListener('abort', () => shared!.stop())
    return await new DisplayTrack(SHARED_FRAME_RATE).start(sharedPictures(shared!, pictureIsDue()))
  }

  mediaDevices.getDisplayMedia = async ({ video = true, audio = false } = {}) => {
    const { width, height, frameRate } = typeof video === 'object' ? video : {}
    const wish = {
      video: Boolean(video),
      audio: Boolean(audio),
      width: best(width),
      height: best(height),
      maxFrameRate: most(frameRate)
    }
    const offer = await ask(wish).catch(() => {
      throw new DOMException('Could not start video source', 'NotReadableError')
    })
    if (!offer) throw new DOMException('Permission denied', 'NotAllowedError')
    return new MediaStream([await open(offer, wish)])
  }
  return () => {
    sharing.abort()
    sharing = new AbortController()
  }
}

function most(constraint: ConstrainDouble | undefined): number | undefined {
  return typeof constraint === 'object' ? constraint.max : constraint
}

function best(constraint: ConstrainULong | undefined): number | undefined {
  return typeof constraint === 'object' ? (constraint.ideal ?? constraint.max) : constraint
}

/** Kept as bytes: a frame that is made from another frame reaches the track's readers with that one's time. */
interface Picture extends Omit<VideoFrameBufferInit, 'timestamp'> {
  bytes: ArrayBuffer
}

/** Shows pictures until there are no more, or until the signal says that nobody wants them. */
type PictureSource = (show: (picture: Picture) => void, signal: AbortSignal) => Promise<void>

function blackPicture({ width: codedWidth, height: codedHeight }: DisplayStreamOffer): Picture {
  return { bytes: new ArrayBuffer(codedWidth * codedHeight * 4), format: 'RGBX', codedWidth, codedHeight }
}

/** The shell's raw frames. */
function streamedPictures({ url, secret, width: codedWidth, height: codedHeight }: DisplayStreamOffer): PictureSource {
  return async (show, signal) => {
    for (;;) {
      const answer = await plainFetch(url, { method: 'POST', body: secret, signal })
      if (answer.status === 204) return
      // An answer also breaks off when the source changes its size.
      await showFrames(answer.body!.getReader({ mode: 'byob' })).catch(() => {})
    }

    async function showFrames(reader: ReadableStreamBYOBReader): Promise<void> {
      // One buffer is filled while the other holds the last picture.
      let bytes = new ArrayBuffer(codedWidth * codedHeight * 1.5)
      for (let spare = bytes.slice(0); ; [bytes, spare] = [spare, bytes]) {
        for (let filled = 0; filled < bytes.byteLength;) {
          const rest = new Uint8Array(bytes, filled)
          const { value, done } = await reader.read(rest, { min: rest.length })
          if (done) return
          bytes = value.buffer
          filled += value.length
        }
        show({ bytes, format: 'I420', codedWidth, codedHeight })
      }
    }
  }
}

/** What the desktop shares, from which a frame comes only when something in it has changed. */
function sharedPictures(shared: MediaStreamTrack, isDue: Promise<unknown>): PictureSource {
  return async (show, signal) => {
    signal.addEventListener('abort', () => shared.stop())
    const reader = new MediaStreamTrackProcessor({ track: shared }).readable.getReader()
    // As above, one holds the last picture.
    let [bytes, spare] = [new ArrayBuffer(0), new ArrayBuffer(0)]
    const isLate = isDue.then(() => {
      throw new DOMException('The desktop sends no picture', 'NotReadableError')
    })
    let next = await Promise.race([reader.read(), isLate])
    // The browser hands the track out before the desktop's user has answered, and ends it when they refuse.
    if (next.done) throw new DOMException('The desktop shares nothing', 'AbortError')
    for (; !next.done; next = await reader.read()) {
      const { value: frame } = next
      const { format, colorSpace, visibleRect } = frame
      const { width: codedWidth, height: codedHeight } = visibleRect!
      if (bytes.byteLength !== frame.allocationSize()) bytes = new ArrayBuffer(frame.allocationSize())
      await frame.copyTo(bytes).finally(() => frame.close())
      show({ bytes, format: format!, colorSpace, codedWidth, codedHeight })
      ;[bytes, spare] = [spare, bytes]
    }
  }
}

/** A video track of an even pace, whatever the pace of its pictures. */
class DisplayTrack {
  readonly #frameRate: number
  readonly #track = new MediaStreamTrackGenerator({ kind: 'video' })
  readonly #writer = this.#track.writable.getWriter()
  readonly #ending = new AbortController()
  readonly #firstPicture = Promise.withResolvers<Picture>()
  readonly #startedAt = performance.now()
  #lastTick = -1
  #repeat: ReturnType<typeof setTimeout> | undefined

  constructor(frameRate: number) {
    this.#frameRate = frameRate
  }

  /**
   * Answers when pictures flow: a recording that began before would start later than its page believes. `substitute` is shown when
   * there is none for a while.
   */
  async start(source: PictureSource, substitute?: Picture): Promise<MediaStreamTrack> {
    if (substitute) this.#repeat = setTimeout(() => this.#show(substitute), FIRST_PICTURE_MS)
    source((picture) => this.#show(picture), this.#ending.signal).then(
      () => this.#end(),
      (failure: unknown) => this.#end(failure)
    )
    const { codedWidth: width, codedHeight: height } = await this.#firstPicture.promise
    this.#track.getSettings = () => ({ width, height, frameRate: this.#frameRate })
    return this.#track
  }

  /** Frames are stamped at an even pace, as they were taken, and not as they arrive. Of a burst after a pause most are left out. */
  #show(picture: Picture): void {
    if (this.#ending.signal.aborted) return
    clearTimeout(this.#repeat)
    this.#repeat = setTimeout(() => this.#show(picture), REPEAT_MS)
    const tickUs = Math.ceil(1e6 / this.#frameRate)
    const now = Math.floor(((performance.now() - this.#startedAt) * 1000) / tickUs)
    if (this.#lastTick > now + 1) return
    this.#lastTick = Math.max(this.#lastTick + 1, now - 1)
    const frame = new VideoFrame(picture.bytes, { ...picture, timestamp: this.#lastTick * tickUs })
    // The write fails once the track and all its copies are stopped, and then leaves the frame open.
    this.#writer.write(frame).catch(() => {
      frame.close()
      this.#end()
    })
    this.#firstPicture.resolve(picture)
  }

  #end(failure?: unknown): void {
    clearTimeout(this.#repeat)
    this.#ending.abort()
    this.#writer.close().catch(() => {})
    this.#firstPicture.reject(
      failure instanceof DOMException ? failure : new DOMException('Could not start video source', 'NotReadableError')
    )
  }
}
